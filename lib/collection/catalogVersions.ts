import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'

const LONGEST_LABEL = 40

const SEPARATOR = /[\s\-–—_:：・/／|｜()（）[\]【】「」『』,，、]/
const OUTER_SEPARATORS = new RegExp(`^${SEPARATOR.source}+|${SEPARATOR.source}+$`, 'g')

const isSeparator = (character: string | undefined) =>
  character !== undefined && SEPARATOR.test(character)

/** The length of the beginning that both texts share, up to and including a separator. */
function sharedStart(a: string, b: string): number {
  let length = 0
  while (length < Math.min(a.length, b.length) && a[length] === b[length]) length++
  while (length > 0 && !isSeparator(a[length - 1])) length--
  return length
}

/** The length of the ending that both texts share, starting with a separator. */
function sharedEnd(a: string, b: string): number {
  let length = 0
  while (length < Math.min(a.length, b.length) && a.at(-1 - length) === b.at(-1 - length)) length++
  while (length > 0 && !isSeparator(a.at(-length))) length--
  return length
}

/** What a version's name adds to that of its base item; null if that is nothing or too long. */
export function inferVariantLabel(
  name: string,
  baseName: string | null | undefined,
): string | null {
  const full = name.trim()
  const base = baseName?.trim()
  if (!full || !base || full === base) return null

  let own = full.slice(base.length)
  if (!full.startsWith(base)) {
    const start = sharedStart(full, base)
    own = full.slice(start)
    own = own.slice(0, own.length - sharedEnd(own, base.slice(start)))
  }
  const label = own.replace(OUTER_SEPARATORS, '')
  return label && label.length <= LONGEST_LABEL ? label : null
}

/** The label of a version within its group. */
export function resolveVariantLabel(
  item: { name: string; variant_label?: string | null },
  baseName: string | null | undefined,
): string {
  return item.variant_label?.trim() || (inferVariantLabel(item.name, baseName) ?? item.name)
}

interface GroupRow {
  id: string
  base_item_id?: string | null
  status?: string | null
}

/** How many approved versions the group of each item holds, the item itself included. */
export function variantGroupSizes(
  items: readonly GroupRow[],
  rows: readonly GroupRow[],
): Map<string, number> {
  const approved = new Map(
    rows.filter(({ status }) => !status || status === 'approved').map((row) => [row.id, row]),
  )
  const rootOf = ({ id, base_item_id }: GroupRow) => {
    const base = base_item_id ? approved.get(base_item_id) : undefined
    return base && !base.base_item_id ? base.id : id
  }
  const sizes = new Map<string, number>()
  for (const row of approved.values()) sizes.set(rootOf(row), (sizes.get(rootOf(row)) ?? 0) + 1)
  return new Map(
    items.map((item) => [item.id, approved.has(item.id) ? (sizes.get(rootOf(item)) ?? 1) : 1]),
  )
}

// The versions of one product ---------------------------------------------------------------------

/** One version of a product. */
export interface CatalogVersionEntry {
  id: string
  name: string
  variant_label: string | null
  /** Whether the others are versions of this one. */
  is_base: boolean
}

/** Identifies the cached versions of a product, which are kept apart for each member. */
interface VersionGroup {
  rootId: string
  viewerId: string
}

async function fetchVersions(rootId: string, signal: AbortSignal): Promise<CatalogVersionEntry[]> {
  const { data } = await supabase
    .from('catalog_items')
    .select('id, name, variant_label, base_item_id')
    .eq('status', 'approved')
    .or(`id.eq.${rootId},base_item_id.eq.${rootId}`)
    .abortSignal(signal)
    .throwOnError()
  // Only an approved item that isn't a version itself can be the base of a group.
  if (!data.some(({ id, base_item_id }) => id === rootId && !base_item_id)) return []
  return data.map(({ base_item_id, ...version }) => ({ ...version, is_base: !base_item_id }))
}

export const useCatalogVersions = (group: VersionGroup | null) =>
  useQuery({
    queryKey: ['catalog-item-versions', group?.rootId, group?.viewerId],
    queryFn: ({ signal }) => fetchVersions(group!.rootId, signal),
    enabled: !!group,
  })

const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

/** The versions in display order, the base first; null if there is nothing to choose from. */
export function orderVersions(
  versions: readonly CatalogVersionEntry[],
  currentId: string,
): CatalogVersionEntry[] | null {
  const hasChoice =
    versions.length > 1 &&
    versions.some((version) => version.is_base) &&
    versions.some((version) => version.id === currentId)
  if (!hasChoice) return null
  return [...versions].sort(
    (a, b) => Number(b.is_base) - Number(a.is_base) || byText(a.name, b.name) || byText(a.id, b.id),
  )
}

/** The label of a version, with its base item taken from `versions`. */
export const versionLabel = (
  version: CatalogVersionEntry,
  versions: readonly CatalogVersionEntry[] = [],
): string =>
  resolveVariantLabel(
    version,
    version.is_base ? null : versions.find(({ is_base }) => is_base)?.name,
  )
