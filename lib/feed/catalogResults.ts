import { variantGroupSizes } from '@/lib/collection/catalogVersions'
import { fetchPublicWebCatalog, type PublicCursor } from '@/lib/core/backend/publicReads'
import { supabase } from '@/lib/core/backend/supabase'
import { findInCatalog } from '@/lib/core/categories/catalogSearch'
import { expandSearchTerm, resolveCategoryAlias } from '@/lib/core/categories/categories'

const RESULTS = 30

/** A catalog item among the results. */
export interface CatalogRow {
  id: string
  name: string
  series: string | null
  brand?: string | null
  category?: string | null
  base_item_id?: string | null
  /** How many versions the item has; absent when it is the only one. */
  version_count?: number
}

export interface ResultPage<Row> {
  items: Row[]
  /** Null or absent on the last page. */
  next_cursor?: PublicCursor
}

/** Adds how many versions each item has. If that can't be read, the results show without it. */
async function withVersionCounts(rows: CatalogRow[], signal: AbortSignal): Promise<CatalogRow[]> {
  if (!rows.length) return rows
  const baseIds = rows.map((row) => row.base_item_id).filter(Boolean)
  const ids = [...new Set([...rows.map((row) => row.id), ...baseIds])].join()
  const { data } = await supabase
    .from('catalog_items')
    .select('id, name, base_item_id, status')
    .eq('status', 'approved')
    .or(`id.in.(${ids}),base_item_id.in.(${ids})`)
    .abortSignal(signal)
  if (!data) return rows
  const sizes = variantGroupSizes(rows, data)
  return rows.map((row) => withVersions(row, sizes.get(row.id) ?? 1))
}

const withVersions = (row: CatalogRow, version_count: number): CatalogRow =>
  version_count > 1 ? { ...row, version_count } : row

/** The newest catalog items, or those that match a search. */
export async function fetchMemberCatalog(
  searchTerm: string,
  cat: string | null,
  scale: string | null,
  signal: AbortSignal,
): Promise<ResultPage<CatalogRow>> {
  const alias = cat ? null : resolveCategoryAlias(searchTerm)
  const { data } = await findInCatalog({
    terms: searchTerm ? [searchTerm, ...expandSearchTerm(searchTerm)] : [],
    p_newest_first: !searchTerm,
    p_cat: cat ?? undefined,
    p_scale: scale ?? undefined,
    p_or_cat: alias ?? undefined,
    p_limit: RESULTS,
  })
    .select('id, name, brand, series, category, base_item_id')
    .abortSignal(signal)
    .throwOnError()
  return { items: await withVersionCounts(data, signal) }
}

type PublicCatalogItem = CatalogRow & { variant_count: number | null }

export async function fetchGuestCatalog(
  searchTerm: string,
  cat: string | null,
  scale: string | null,
  cursor: PublicCursor,
): Promise<ResultPage<CatalogRow>> {
  const page = await fetchPublicWebCatalog<PublicCatalogItem>(searchTerm, cat, scale, cursor)
  const items = page.items.map(({ category, ...item }) =>
    withVersions({ ...item, ...(category && { category }) }, (item.variant_count ?? 0) + 1),
  )
  return { ...page, items }
}
