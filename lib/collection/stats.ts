import { keepPreviousData, useQuery } from '@tanstack/react-query'

import { collectionStatsKey } from '@/lib/collection/itemReads'
import { COLLECTION_TABS } from '@/lib/collection/items'
import type { CollectionStatus } from '@/lib/collection/items'
import { useRunAsOwner } from '@/lib/collection/ownCollection'
import type { Database } from '@/lib/core/backend/database.types'
import { useFeatureFlag } from '@/lib/core/backend/featureFlags'
import { labelOf } from '@/lib/core/categories/categoryStore'
import { keyset, type Cursor } from '@/lib/core/lists/keyset'
import { i18n } from '@/lib/core/texts/i18n'
import { BOX_CONDITIONS, scaleLabel } from '@/lib/core/texts/options'
import type { SupabaseClient } from '@supabase/supabase-js'

type Counts = [key: string, count: number][]

/** The statistics of a collection. Lists start with the highest count, except `byCondition`. */
export interface CollectionStatsRecord {
  total: number
  haveCount: number
  wantedCount: number
  byStatus: Record<CollectionStatus, number>
  totalSpent: number
  pricedCount: number
  avgPrice: number | null
  maxPrice: number | null
  /** The percentage of opened items, among the owned ones for which this is known. */
  openedPct: number | null
  byCategory: Counts
  topCats: Counts
  byBrand: Counts
  byScale?: Counts
  byCondition: Counts
}

/** The key for items without a category, brand or scale. */
const COLLECTION_UNKNOWN_STAT = '__unknown__'

interface StatsRow {
  status: string
  opened: boolean | null
  box_condition: string | null
  purchase_price: number | null
  custom_brand: string | null
  catalog_items: {
    category: string | null
    brand: string | null
    scale: string | null
    status?: string | null
  } | null
}

/** Counts how often each key occurs, the most frequent first. */
function countsOf(keys: readonly string[]): Counts {
  const counts = new Map<string, number>()
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1)
  return [...counts].sort(([, a], [, b]) => b - a)
}

/** Computes the same as the database function `get_collection_stats`. Rows come oldest first. */
function computeCollectionStats(rows: readonly StatsRow[]): CollectionStatsRecord {
  const byStatus = Object.fromEntries(
    COLLECTION_TABS.map((status) => [status, rows.filter((row) => row.status === status).length]),
  ) as CollectionStatsRecord['byStatus']
  const prices = rows.flatMap(({ purchase_price }) => purchase_price ?? [])
  const totalSpent = prices.reduce((sum, price) => sum + price, 0)
  const told = rows.filter(
    ({ status, opened }) => (status === 'owned' || status === 'for_sale') && opened !== null,
  )
  const opened = told.filter((row) => row.opened).length

  const modelOf = ({ catalog_items: model }: StatsRow) =>
    model && (!model.status || model.status === 'approved') ? model : null
  const keyed = (text: string | null | undefined) => text?.trim() || COLLECTION_UNKNOWN_STAT
  const byCategory = countsOf(rows.map((row) => keyed(modelOf(row)?.category)))
  return {
    total: rows.length,
    haveCount: byStatus.owned + byStatus.for_sale,
    wantedCount: byStatus.wanted,
    byStatus,
    totalSpent,
    pricedCount: prices.length,
    avgPrice: prices.length ? Math.round(totalSpent / prices.length) : null,
    maxPrice: prices.length ? prices.reduce((a, b) => Math.max(a, b)) : null,
    openedPct: told.length ? percentOf(opened, told.length) : null,
    byCategory,
    topCats: byCategory.slice(0, 2),
    byBrand: countsOf(rows.map((row) => keyed(row.custom_brand?.trim() || modelOf(row)?.brand))),
    byScale: countsOf(rows.map((row) => keyed(modelOf(row)?.scale))),
    byCondition: BOX_CONDITIONS.map((condition): Counts[number] => [
      condition,
      rows.filter((row) => row.box_condition === condition).length,
    ]).filter(([, count]) => count > 0),
  }
}

export const percentOf = (count: number, total: number): number =>
  // Multiplies first: 23 / 40 * 100 would be just below 57.5.
  total ? Math.round((count * 100) / total) : 0

/** A collection may have more rows than one response can hold. */
const PAGES = keyset('created_at', 'id', 1000, { ascending: true })

async function fetchStatsRows(
  uid: string,
  signal: AbortSignal,
  client: SupabaseClient<Database>,
): Promise<StatsRow[]> {
  const rows: StatsRow[] = []
  let after: Cursor | null = null
  do {
    const page = client
      .from('collection_items')
      .select(
        `id, created_at, status, opened, box_condition,
        catalog_items(category, brand, scale, status),
        collection_item_private(purchase_price, custom_brand)`,
      )
      .eq('user_id', uid)
    const { data } = await PAGES.page(page, after).abortSignal(signal).throwOnError()
    for (const { collection_item_private: details, ...row } of data) {
      const { purchase_price = null, custom_brand = null } = details ?? {}
      rows.push({ ...row, purchase_price, custom_brand })
    }
    after = PAGES.next(data)
  } while (after)
  return rows
}

export function useCollectionStats(uid: string) {
  const asOwner = useRunAsOwner(uid)
  const countsInBackend = useFeatureFlag('collection_stats_rpc')
  return useQuery({
    queryKey: [...collectionStatsKey(uid), countsInBackend],
    queryFn: ({ signal }) =>
      asOwner(async ({ client }) => {
        if (!countsInBackend) {
          return computeCollectionStats(await fetchStatsRows(uid, signal, client))
        }
        const { data } = await client.rpc('get_collection_stats').abortSignal(signal).throwOnError()
        return data as unknown as CollectionStatsRecord
      }),
    // The key changes when the feature flag has loaded. Until the new result is there, the first
    // one stays.
    placeholderData: keepPreviousData,
  })
}

// Labels of the keys. Components call them through `useLiveText` ----------------------------------

export const catLabel = (key: string): string =>
  key === COLLECTION_UNKNOWN_STAT ? i18n.t('collection:v2.unknownCategory') : labelOf(key)

export const collectionBrandLabel = (key: string): string =>
  key === COLLECTION_UNKNOWN_STAT ? i18n.t('collection:v2.unknownBrand') : key

export const collectionScaleLabel = (key: string): string =>
  key === COLLECTION_UNKNOWN_STAT ? i18n.t('collection:v2.unknownScale') : scaleLabel(key)
