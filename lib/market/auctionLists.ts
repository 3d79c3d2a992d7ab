import type { QueryData } from '@supabase/supabase-js'
import { useInfiniteQuery } from '@tanstack/react-query'

import { nextCursor, rowsAfter, type Cursor } from '@/lib/core/lists/keyset'
import { KEEPS_ITS_PLACE } from '@/lib/core/lists/pagedList'
import { filterPattern } from '@/lib/core/searchPattern'
import { useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'
import type { MarketSearch } from '@/lib/market/browse'

const PAGE_SIZE = 20

const OPEN =
  'id, title, current_price, start_price, bid_count, ends_at, scale, auction_images(storage_path, sort_order)' as const
const OPEN_OF_CATEGORY = `${OPEN}, catalog_items!inner(category)` as const

function openAuctions({ term, cat, scale }: MarketSearch) {
  // One type for both: the inner join only adds a column to filter by.
  const columns = (cat ? OPEN_OF_CATEGORY : OPEN) as typeof OPEN
  let query = supabase
    .from('auctions')
    .select(columns)
    .eq('status', 'open')
    // The backend's own clock.
    .gt('ends_at', 'now')
  if (cat) query = query.eq('catalog_items.category', cat)
  if (scale) query = query.eq('scale', scale)
  if (term) query = query.ilike('title', filterPattern(term))
  return query
    .order('ends_at')
    .order('id')
    .order('sort_order', { referencedTable: 'auction_images' })
    .limit(PAGE_SIZE)
}
export type OpenAuction = QueryData<ReturnType<typeof openAuctions>>[number]

/** The auctions that take bids, the next to end first. */
export function useOpenAuctions(search: MarketSearch) {
  const queryKey = ['browse-auctions', search.term, search.cat, search.scale]
  const query = useInfiniteQuery({
    ...KEEPS_ITS_PLACE,
    queryKey,
    queryFn: async ({ pageParam, signal }) => {
      let page = openAuctions(search)
      if (pageParam) page = page.or(rowsAfter(pageParam, 'ends_at', 'id', 'gt'))
      const { data } = await page.abortSignal(signal).throwOnError()
      return data
    },
    initialPageParam: null as Cursor | null,
    getNextPageParam: (page) => nextCursor(page, PAGE_SIZE, 'ends_at', 'id'),
    select: ({ pages }) => pages.flat(),
  })
  return { query, queryKey }
}

const STATUSES = { active: ['open'], history: ['ended', 'cancelled'] }

const ownAuctions = (uid: string, statuses: string[]) =>
  supabase
    .from('auctions')
    .select(
      'id, title, status, current_price, start_price, bid_count, ends_at, leader_id, created_at, auction_images(storage_path, sort_order)',
    )
    .eq('seller_id', uid)
    .in('status', statuses)
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .order('sort_order', { referencedTable: 'auction_images' })
    .limit(PAGE_SIZE)
export type OwnAuction = QueryData<ReturnType<typeof ownAuctions>>[number]

export const OWN_AUCTIONS_KEY = ['my-auctions']

/** The auctions in which the member sells. */
export function useOwnAuctions(when: keyof typeof STATUSES) {
  const { memberUid } = useGuestMode()
  const queryKey = [...OWN_AUCTIONS_KEY, when, memberUid]
  const query = useInfiniteQuery({
    ...KEEPS_ITS_PLACE,
    queryKey,
    queryFn: async ({ pageParam, signal }) => {
      let page = ownAuctions(memberUid!, STATUSES[when])
      if (pageParam) page = page.or(rowsAfter(pageParam, 'created_at', 'id', 'lt'))
      const { data } = await page.abortSignal(signal).throwOnError()
      return data
    },
    initialPageParam: null as Cursor | null,
    getNextPageParam: (page) => nextCursor(page, PAGE_SIZE, 'created_at', 'id'),
    select: ({ pages }) => pages.flat(),
    enabled: !!memberUid,
  })
  return { query, queryKey }
}
