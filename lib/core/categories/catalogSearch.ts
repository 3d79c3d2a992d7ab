import { keepPreviousData, useQuery } from '@tanstack/react-query'

import type { Database, Tables } from '@/lib/core/backend/database.types'
import { searchPattern, spellings } from '@/lib/core/backend/searchPattern'
import { supabase } from '@/lib/core/backend/supabase'
import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'

export type CatalogTag = Pick<Tables<'catalog_items'>, 'id' | 'name' | 'brand' | 'series'>

interface CatalogFilter extends Omit<SearchArgs, 'p_patterns'> {
  /** Finds items that contain any of these terms. Without terms, every item matches. */
  terms: readonly string[]
}
type SearchArgs = Database['public']['Functions']['search_catalog']['Args']

/** Finds approved items of the catalog. The caller selects the columns. */
export const findInCatalog = ({ terms, ...filter }: CatalogFilter) => {
  const patterns = terms.filter(Boolean).flatMap(spellings).map(searchPattern)
  return supabase.rpc('search_catalog', {
    ...filter,
    p_patterns: patterns.length ? patterns : undefined,
  })
}

const RESULTS = 20
const SHORTEST_TERM = 2

/** The newest approved catalog items, or those that match a term. */
async function searchCatalogTags(term: string): Promise<CatalogTag[]> {
  const { data } = await findInCatalog({ terms: [term], p_newest_first: true, p_limit: RESULTS })
    .select('id, name, brand, series')
    .throwOnError()
  return data
}

/** Searches the catalog as a member types. */
export function useCatalogTagSearch(typed: string, enabled: boolean) {
  const settled = useDebouncedValue(typed.trim(), 600)
  const term = settled.length >= SHORTEST_TERM ? settled : ''
  return useQuery({
    queryKey: ['catalog-tag-search', term],
    queryFn: () => searchCatalogTags(term),
    enabled,
  })
}

/** A product as collectors pick it for their collection. */
export type CatalogModel = CatalogTag &
  Pick<Tables<'catalog_items'>, 'official_image_url' | 'status'>

export const COLLECTION_CATALOG_LIMIT = 20

/**
 * Finds approved products that contain a term: exact names first, then by name. An empty term
 * matches all.
 */
async function searchCollectionCatalog(term: string, signal: AbortSignal): Promise<CatalogModel[]> {
  const { data } = await findInCatalog({ terms: [term], p_limit: COLLECTION_CATALOG_LIMIT })
    .select('id, name, brand, series, official_image_url, status')
    .abortSignal(signal)
    .throwOnError()
  return data
}

/**
 * Searches the catalog for the collection while a member types. The previous results stay visible
 * until the next ones arrive.
 */
export function useCollectionCatalog(typed: string) {
  const term = useDebouncedValue(typed.trim())
  return useQuery({
    queryKey: ['collection-catalog', term],
    queryFn: ({ signal }) => searchCollectionCatalog(term, signal),
    placeholderData: keepPreviousData,
  })
}
