import { useQuery } from '@tanstack/react-query'

import type { Tables } from '@/lib/core/database.types'
import { useDebouncedValue } from '@/lib/core/debouncedValue'
import { searchPattern } from '@/lib/core/searchPattern'
import { supabase } from '@/lib/core/supabase'

export type CatalogTag = Pick<Tables<'catalog_items'>, 'id' | 'name' | 'brand' | 'series'>

const RESULTS = 20
const SHORTEST_TERM = 2

/** The newest approved catalog items, or those that match a term. */
async function searchCatalogTags(term: string): Promise<CatalogTag[]> {
  const { data } = await supabase
    .rpc('search_catalog', {
      p_patterns: term ? [searchPattern(term)] : undefined,
      p_newest_first: true,
      p_limit: RESULTS,
    })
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
