import { useInfiniteQuery, useQuery } from '@tanstack/react-query'

import { isMissingColumnError } from '@/lib/core/backend/refusals'
import { anyColumnContains } from '@/lib/core/backend/searchPattern'
import { supabase } from '@/lib/core/backend/supabase'
import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'
import { firstImage } from '@/lib/core/images/imageAddresses'
import { useGuestMode, useReader } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import {
  fetchPublicListings,
  publicListingTile,
  publicMarketKeys,
  type ListingTile,
} from '@/lib/market/publicListings'
import { postLists } from '@/lib/post/postCache'
import { SALE_SELECT, saleTile } from '@/lib/post/salePosts'

/** The search text and the filters of the market. */
export interface MarketSearch {
  /** Trimmed and debounced. An empty text matches everything. */
  term: string
  cat: string | null
  scale: string | null
}

/** The typed text, trimmed and debounced. The initial text applies without a delay. */
export const useSearchTerm = (typed: string) => useDebouncedValue(typed.trim())

const HOUR_MS = 3_600_000

/** How long an auction or a group order stays open. Components call it through `useLiveText`. */
export function browseCountdown(end: string, now: number, over: 'Ended' | 'Closed'): string {
  const left = Date.parse(end) - now
  if (left <= 0) return i18n.t(`market:browse.countdown${over}`)
  const hours = Math.floor(left / HOUR_MS)
  return hours < 24
    ? i18n.t('market:browse.countdownHours', { n: hours })
    : i18n.t('market:browse.countdownDays', { n: Math.floor(hours / 24) })
}

const PAGE_SIZE = 20

interface TilesPage {
  tiles: ListingTile[]
  next: unknown
}

async function fetchMemberTiles(
  { term, cat, scale }: MarketSearch,
  cursor: unknown,
  signal: AbortSignal,
): Promise<TilesPage> {
  const after = cursor as ListingTile | null
  const { data } = await supabase
    .rpc('browse_listings', {
      p_q: term || undefined,
      p_scale: scale ?? undefined,
      p_cat: cat ?? undefined,
      p_cursor_created: after?.created_at,
      p_cursor_id: after?.id,
      p_limit: PAGE_SIZE,
    })
    .abortSignal(signal)
    .throwOnError()
  const tiles = data.map(({ images, catalog_name, custom_name, resolved_scale, ...row }) => ({
    ...row,
    name: catalog_name ?? custom_name,
    scale: resolved_scale,
    thumb: (images as { storage_path: string }[])[0]?.storage_path ?? null,
  }))
  return { tiles, next: tiles.length === PAGE_SIZE ? tiles.at(-1) : null }
}

async function fetchGuestTiles(
  { term, ...filter }: MarketSearch,
  cursor: unknown,
): Promise<TilesPage> {
  const page = await fetchPublicListings({ q: term, ...filter }, cursor)
  return { tiles: page.items.map(publicListingTile), next: page.next_cursor }
}

/** The listings, which have a fixed price, newest first. */
export function useListingTiles(search: MarketSearch) {
  const { term, cat, scale } = search
  const reader = useReader()
  const isMember = !!reader?.uid
  return useInfiniteQuery({
    queryKey: isMember
      ? ['browse-listings', term, cat, scale]
      : publicMarketKeys.listings({ q: term, cat, scale }),
    queryFn: ({ pageParam, signal }) =>
      isMember ? fetchMemberTiles(search, pageParam, signal) : fetchGuestTiles(search, pageParam),
    initialPageParam: null as unknown,
    getNextPageParam: ({ next }) => next,
    select: ({ pages }) => pages.flatMap(({ tiles }) => tiles),
    enabled: !!reader,
  })
}

const SPONSORED_MAX = 5
const SPONSORED =
  'id, price, created_at, custom_name, scale, catalog_items(name, scale), listing_images(storage_path, sort_order)' as const
const SPONSORED_OF_CATEGORY =
  'id, price, created_at, custom_name, scale, catalog_items!inner(name, scale, category), listing_images(storage_path, sort_order)' as const

async function fetchSponsored(cat: string | null, scale: string | null, signal: AbortSignal) {
  // Both column lists share one type: the inner join only adds a column to filter by.
  const columns = (cat ? SPONSORED_OF_CATEGORY : SPONSORED) as typeof SPONSORED
  let query = supabase
    .from('listings')
    .select(columns)
    .eq('status', 'active')
    // Postgres reads 'now' from its own clock, so the phone's may be wrong.
    .gt('featured_until', 'now')
  if (cat) query = query.eq('catalog_items.category', cat)
  if (scale) query = query.eq('scale', scale)
  const { data, error } = await query
    .order('featured_weight', { ascending: false })
    .order('featured_until')
    .order('id', { ascending: false })
    .limit(SPONSORED_MAX)
    .abortSignal(signal)
  if (isMissingColumnError(error)) return []
  if (error) throw error
  return data.map(({ listing_images, catalog_items, custom_name, ...listing }) => ({
    ...listing,
    name: catalog_items?.name ?? custom_name,
    scale: listing.scale ?? catalog_items?.scale ?? null,
    thumb: firstImage(listing_images)?.storage_path ?? null,
  }))
}

/** Promoted listings. Only for members, and only while no text is searched for. */
export function useSponsoredTiles({ term, cat, scale }: MarketSearch) {
  const { isMemberReady } = useGuestMode()
  const isShown = isMemberReady && !term
  const query = useQuery({
    queryKey: ['browse-listings-sponsored', cat, scale],
    queryFn: ({ signal }) => fetchSponsored(cat, scale, signal),
    enabled: isShown,
    staleTime: 300_000,
  })
  return {
    tiles: (isShown && query.data) || [],
    refetch: async () => isShown && query.refetch(),
  }
}

/** Inserts a sponsored tile after every `everyN` others, and appends the remaining ones. */
export function interleaveSponsored<Tile extends { id: string }>(
  organic: readonly Tile[],
  sponsored: readonly Tile[],
  everyN: number,
): (Tile & { sponsored?: boolean })[] {
  if (!sponsored.length || everyN <= 0) return [...organic]
  const waiting = sponsored.map((tile) => ({ ...tile, sponsored: true }))
  const placed = new Set(sponsored.map(({ id }) => id))
  const mixed = organic
    .filter(({ id }) => !placed.has(id))
    .flatMap((tile, index) =>
      (index + 1) % everyN === 0 ? [tile, ...waiting.splice(0, 1)] : [tile],
    )
  return [...mixed, ...waiting]
}

export const SALE_POSTS_MAX = 20

/** The newest posts whose authors sell what they show. Only for members. */
export function useMarketSalePosts({ term, cat, scale }: MarketSearch) {
  const { isMemberReady } = useGuestMode()
  return useQuery({
    queryKey: postLists.forSale(term, cat, scale),
    queryFn: async ({ signal }) => {
      let query = supabase
        .from('posts')
        .select(SALE_SELECT)
        .eq('status', 'active')
        .eq('for_sale', true)
      if (term) query = query.or(anyColumnContains(['caption'], term))
      if (cat) query = query.contains('categories', [cat])
      if (scale) query = query.eq('scale', scale)
      const { data } = await query
        .order('created_at', { ascending: false })
        .limit(SALE_POSTS_MAX)
        .abortSignal(signal)
        .throwOnError()
      return data.map(saleTile)
    },
    enabled: isMemberReady,
  })
}
