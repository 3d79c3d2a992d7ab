import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'

const LONGEST_LABEL = 40

const SEPARATOR = /[\s\-–—_:：・/／|｜()（）[\]【】「」『』,，、]/
const OUTER_SEPARATORS = new RegExp(`^${SEPARATOR.source}+|${SEPARATOR.source}+$`, 'g')

const isSeparator = (character: string | undefined) =>
  character !== undefined && SEPARATOR.test(character)

/** How much both texts share at the front, up to and with a separator. */
function sharedStart(a: string, b: string): number {
  let length = 0
  while (length < Math.min(a.length, b.length) && a[length] === b[length]) length++
  while (length > 0 && !isSeparator(a[length - 1])) length--
  return length
}

/** How much both texts share at the end, from a separator on. */
function sharedEnd(a: string, b: string): number {
  let length = 0
  while (length < Math.min(a.length, b.length) && a.at(-1 - length) === b.at(-1 - length)) length++
  while (length > 0 && !isSeparator(a.at(-length))) length--
  return length
}

/** What sets a version's name apart from that of its base item; null when nothing short does. */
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

/** The name of a version among its group. */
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
  /** The one that the others are versions of. */
  is_base: boolean
}

/** A product's versions as a member reads them. */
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
  // A base that isn't approved, or is a version itself, gathers no group.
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

/** The versions as they are shown, the base first; null when there is no choice between any. */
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

/** What a version is called among the others of its group. */
export const versionLabel = (
  version: CatalogVersionEntry,
  versions: readonly CatalogVersionEntry[] = [],
): string =>
  resolveVariantLabel(
    version,
    version.is_base ? null : versions.find(({ is_base }) => is_base)?.name,
  )
