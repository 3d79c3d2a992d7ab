import { useInfiniteQuery, useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import { firstImage } from '@/lib/core/images/imageAddresses'
import { keyset, type Cursor } from '@/lib/core/lists/keyset'
import { uniqueById } from '@/lib/core/lists/uniqueById'
import { useReader } from '@/lib/core/session/session'
import {
  fetchPublicListings,
  publicMarketKeys,
  type PublicListingRecord,
} from '@/lib/market/publicListings'

/** A listing of a product, with the fields that its tile shows. */
export interface ForSaleRow {
  id: string
  price: number
  /** What `conditionText` reads. */
  condition: Pick<PublicListingRecord, 'opened_state' | 'box_state' | 'box_condition'>
  thumb: string | null
  /** The product's version. Not set for guests, who get the listings of one version only. */
  versionId?: string | null
}

const SHOWN = 20
const PAGE_SIZE = 24
const PAGES = keyset('price', 'id', PAGE_SIZE, { ascending: true })

const memberRows = (versionIds: readonly string[]) =>
  supabase
    .from('listings')
    .select(
      `id, catalog_item_id, price, opened_state, box_state, box_condition,
      listing_images(storage_path, sort_order)`,
    )
    .in('catalog_item_id', versionIds)
    .eq('status', 'active')
    .order('sort_order', { referencedTable: 'listing_images' })
    .limit(1, { referencedTable: 'listing_images' })
type Row = Awaited<ReturnType<typeof memberRows>>['data']

const forSaleRows = (rows: NonNullable<Row>): ForSaleRow[] =>
  rows.map(({ id, price, catalog_item_id, listing_images, ...condition }) => ({
    id,
    price,
    condition,
    thumb: listing_images[0]?.storage_path ?? null,
    versionId: catalog_item_id,
  }))

const guestForSaleRows = (items: readonly PublicListingRecord[]): ForSaleRow[] =>
  items.map(({ id, price, images, opened_state, box_state, box_condition }) => ({
    id,
    price,
    condition: { opened_state, box_state, box_condition },
    thumb: firstImage(images ?? null)?.storage_path ?? null,
  }))

/** The first listings of a product and their total number; for members, those of all versions. */
export function useItemListings(catalogItemId: string, versionIds: readonly string[]) {
  const reader = useReader()
  const isMember = !!reader?.uid
  const ids = versionIds.join()
  const query = useQuery({
    queryKey: isMember
      ? ['item-listings', ids, 'member']
      : publicMarketKeys.itemListings(catalogItemId),
    queryFn: async ({ signal }): Promise<{ rows: ForSaleRow[]; total?: number }> => {
      if (isMember) {
        const { data } = await PAGES.page(memberRows(versionIds), null)
          .limit(SHOWN)
          .abortSignal(signal)
          .throwOnError()
        return { rows: forSaleRows(data) }
      }
      const { items, total } = await fetchPublicListings({ catalogItemId }, null, SHOWN)
      return { rows: guestForSaleRows(items), total }
    },
    enabled: !!reader,
  })
  const count = useQuery({
    queryKey: ['item-listings-count', ids, 'member'],
    queryFn: async ({ signal }) => {
      const reply = await supabase
        .from('listings')
        .select('id', { count: 'exact', head: true })
        .in('catalog_item_id', versionIds)
        .eq('status', 'active')
        .abortSignal(signal)
        .throwOnError()
      return reply.count ?? 0
    },
    enabled: isMember,
  })
  return { query, total: isMember ? count.data : query.data?.total }
}

interface Page {
  rows: ForSaleRow[]
  next: unknown
}

/** All listings of a product, page by page. */
export function useAllItemListings(catalogItemId: string, versionIds: readonly string[]) {
  const reader = useReader()
  const isMember = !!reader?.uid
  return useInfiniteQuery({
    queryKey: isMember
      ? ['item-listings-all', versionIds.join()]
      : publicMarketKeys.itemListingsAll(catalogItemId),
    queryFn: async ({ pageParam, signal }): Promise<Page> => {
      if (!isMember) {
        const page = await fetchPublicListings({ catalogItemId }, pageParam, PAGE_SIZE)
        return { rows: guestForSaleRows(page.items), next: page.next_cursor }
      }
      const { data } = await PAGES.page(memberRows(versionIds), pageParam as Cursor | null)
        .abortSignal(signal)
        .throwOnError()
      return { rows: forSaleRows(data), next: PAGES.next(data) }
    },
    initialPageParam: null as unknown,
    getNextPageParam: ({ next }) => next,
    // A listing whose price is raised appears again on a later page.
    select: ({ pages }) => uniqueById(pages.flatMap(({ rows }) => rows)),
    enabled: !!reader,
  })
}
