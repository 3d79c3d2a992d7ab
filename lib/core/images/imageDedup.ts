import { hashImageContent } from '@/lib/core/images/imageContentHash'
import { withTimeout } from '@/lib/core/withTimeout'

/** The fields by which images are compared. Images of a form have some, picked ones most. */
export interface ComparableImage {
  uri?: string | null
  width?: number | null
  height?: number | null
  assetId?: string | null
  fileName?: string | null
  fileSize?: number | null
}

export interface DedupResult<Picked> {
  /** The picked images to add, in their order. */
  fresh: Picked[]
  skipped: number
}

export type ImageHasher = (uri: string) => Promise<string | null>

export const MAX_HASH_BYTES = 64 * 1024 * 1024
export const HASH_TIMEOUT_MS = 10_000
export const TOTAL_DEDUPE_TIMEOUT_MS = 15_000
const MAX_PASSES = 3

const isText = (value: unknown) => typeof value === 'string' && value !== ''
const isCount = (value: unknown) => Number.isFinite(value) && Number(value) > 0

export function compareImages(
  earlier: ComparableImage,
  picked: ComparableImage,
): 'same' | 'maybe' | 'different' {
  if (isText(earlier.assetId) && isText(picked.assetId)) {
    return earlier.assetId === picked.assetId ? 'same' : 'different'
  }
  if (isText(earlier.uri) && earlier.uri === picked.uri) return 'same'
  const looksAlike =
    isText(earlier.fileName) &&
    earlier.fileName === picked.fileName &&
    (['fileSize', 'width', 'height'] as const).every(
      (field) => isCount(earlier[field]) && earlier[field] === picked[field],
    )
  return looksAlike ? 'maybe' : 'different'
}

/** Drops repeated images without reading files. Returns null if their contents must be compared. */
export function dropDuplicateImagesSync<Picked extends ComparableImage>(
  current: readonly ComparableImage[],
  picked: readonly Picked[],
): DedupResult<Picked> | null {
  const accepted = [...current]
  const seen = [...current]
  const fresh: Picked[] = []
  for (const image of picked) {
    if (seen.some((earlier) => compareImages(earlier, image) === 'maybe')) return null
    if (!accepted.some((earlier) => compareImages(earlier, image) === 'same')) {
      accepted.push(image)
      fresh.push(image)
    }
    seen.push(image)
  }
  return { fresh, skipped: picked.length - fresh.length }
}

interface Hashes {
  /** Resolves to null if the file has no known size, is too large, or isn't hashed in time. */
  of: (image: ComparableImage) => Promise<string | null>
  end: () => void
}

/** Hashes each file only once, and none after `TOTAL_DEDUPE_TIMEOUT_MS`. */
function startHashes(hasher: ImageHasher): Hashes {
  const started = new Map<string, Promise<string | null>>()
  let expired = false
  let budget: ReturnType<typeof setTimeout> | undefined
  const expiry = new Promise<null>((resolve) => {
    budget = setTimeout(() => {
      expired = true
      resolve(null)
    }, TOTAL_DEDUPE_TIMEOUT_MS)
  })

  const hash = async (uri: string): Promise<string | null> => {
    if (expired) return null
    try {
      const found = Promise.race([hasher(uri), expiry])
      return (await withTimeout(found, HASH_TIMEOUT_MS, () => null)) || null
    } catch {
      return null
    }
  }

  return {
    async of({ uri, fileSize }) {
      if (!uri || !isCount(fileSize) || Number(fileSize) > MAX_HASH_BYTES) return null
      const known = started.get(uri) ?? hash(uri)
      started.set(uri, known)
      return known
    },
    end: () => clearTimeout(budget),
  }
}

async function isDuplicate(
  image: ComparableImage,
  accepted: readonly ComparableImage[],
  hashes: Hashes,
): Promise<boolean> {
  const verdicts = accepted.map((earlier) => compareImages(earlier, image))
  if (verdicts.includes('same')) return true
  for (const candidate of accepted.filter((_, index) => verdicts[index] === 'maybe')) {
    const [earlier, picked] = await Promise.all([hashes.of(candidate), hashes.of(image)])
    if (earlier && earlier === picked) return true
  }
  return false
}

async function runPass<Picked extends ComparableImage>(
  current: readonly ComparableImage[],
  picked: readonly Picked[],
  hashes: Hashes,
): Promise<DedupResult<Picked>> {
  const accepted = [...current]
  const fresh: Picked[] = []
  for (const image of picked) {
    if (await isDuplicate(image, accepted, hashes)) continue
    accepted.push(image)
    fresh.push(image)
  }
  return { fresh, skipped: picked.length - fresh.length }
}

const isSameList = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, index) => item === other[index])

/** Drops repeated images, and looks again when the form's images changed meanwhile. */
export async function dropDuplicateImagesLatest<Picked extends ComparableImage>(
  getCurrent: () => readonly ComparableImage[],
  picked: readonly Picked[],
  hasher: ImageHasher = hashImageContent,
): Promise<DedupResult<Picked>> {
  const hashes = startHashes(hasher)
  try {
    let current = getCurrent()
    for (let pass = 1; ; pass++) {
      const result = await runPass(current, picked, hashes)
      if (pass === MAX_PASSES) return result
      const latest = getCurrent()
      if (isSameList(current, latest)) return result
      current = latest
    }
  } finally {
    hashes.end()
  }
}
