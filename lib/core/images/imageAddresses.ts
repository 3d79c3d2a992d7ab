import { supabase } from '@/lib/core/backend/supabase'
import { settings } from '@/lib/core/settings'

export const IMAGE_CDN_BASE = settings.imageCdnBase

export type PublicBucket =
  | 'post-images'
  | 'comment-images'
  | 'listing-images'
  | 'auction-images'
  | 'group-order-images'
  | 'wanted-images'
  | 'avatars'
  | 'contest-images'
export type PrivateBucket = 'chat-images' | 'collection-images'

const SIGNED_SECONDS = 3600

/** Returns the picture that represents the others: the first by `sort_order`. */
export function firstImage<Image extends { sort_order: number | null }>(
  images: readonly Image[] | null,
): Image | undefined {
  return [...(images ?? [])].sort((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0))[0]
}

/** Returns the storage path of a post photo's thumbnail. */
export function thumbStoragePath(path: string): string {
  return path.replace(/\.jpg$/, '_thumb.jpg')
}

/** The address of a stored public image; an absolute address stays as it is. */
export function publicUrl(bucket: PublicBucket, path: string): string {
  return /^https?:\/\//.test(path) ? path : `${IMAGE_CDN_BASE}/${bucket}/${path}`
}

export function publicThumbnailUrl(bucket: PublicBucket, path: string): string {
  return publicUrl(bucket, thumbStoragePath(path))
}

/** Signs a list of paths in one request. Returns the URLs by path, without those that failed. */
export async function signedUrls(
  bucket: PrivateBucket,
  paths: string[],
  seconds = SIGNED_SECONDS,
): Promise<Map<string, string>> {
  const wanted = [...new Set(paths)]
  if (!wanted.length) return new Map()
  const { data, error } = await supabase.storage.from(bucket).createSignedUrls(wanted, seconds)
  if (error) throw error
  return new Map(
    data.flatMap((entry) =>
      entry.path && entry.signedUrl && !entry.error ? [[entry.path, entry.signedUrl]] : [],
    ),
  )
}

/**
 * The `refetchInterval` of a signed URL: renews it at this age while its picture is on the screen. A
 * failed attempt is repeated every minute.
 */
export const renewAt =
  (age: number) =>
  ({ state: { dataUpdatedAt } }: { state: { dataUpdatedAt: number } }) =>
    dataUpdatedAt > 0 && Math.max(60_000, dataUpdatedAt + age - Date.now())
