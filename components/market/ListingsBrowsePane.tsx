import { useTranslation } from 'react-i18next'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { GridSkeleton } from '@/components/core/Skeleton'
import { StoredPhoto } from '@/components/core/StoredPhoto'
import { MarketFilter, type MarketPaneProps } from '@/components/market/MarketFilter'
import { SaleTileCard } from '@/components/post/SaleTileCard'
import { listView } from '@/lib/core/lists/pagedList'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useContentWidth } from '@/lib/core/screens/wideWindow'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { scaleLabel } from '@/lib/core/texts/options'
import {
  interleaveSponsored,
  SALE_POSTS_MAX,
  useListingTiles,
  useMarketSalePosts,
  useSearchTerm,
  useSponsoredTiles,
  type MarketSearch,
} from '@/lib/market/browse'
import { isPublicMarketUnavailable, type ListingTile } from '@/lib/market/publicListings'

const SPONSORED_EVERY = 8
const EDGES_AND_GAP = 44

/** Everything on offer at a fixed price. */
export function ListingsBrowsePane(filter: MarketPaneProps) {
  const { t } = useTranslation('market')
  const search = { term: useSearchTerm(filter.search), cat: filter.cat, scale: filter.scale }
  const query = useListingTiles(search)
  const sponsored = useSponsoredTiles(search)
  const cellWidth = Math.floor((useContentWidth() - EDGES_AND_GAP) / 2)
  const hasFailed = listView(query) === 'failed'
  const isUnavailable = isPublicMarketUnavailable(query.error)
  return (
    <PagedList
      query={query}
      // Sponsored listings alone would hide that loading the others has failed.
      rows={interleaveSponsored(
        query.data ?? [],
        hasFailed ? [] : sponsored.tiles,
        SPONSORED_EVERY,
      )}
      columns={2}
      header={
        <>
          <MarketFilter {...filter} placeholder={t('listingsPane.placeholder')} />
          <SalePosts search={search} />
        </>
      }
      renderItem={({ item }) => <Tile tile={item} />}
      loading={
        <View className="px-1.5">
          <GridSkeleton cellWidth={cellWidth} />
        </View>
      }
      empty={<EmptyState title={t('listingsPane.emptyTitle')} hint={t('browse.emptyHint')} />}
      failed={
        isUnavailable
          ? { title: t('guest.unavailableTitle'), hint: t('guest.unavailableHint') }
          : { title: t('browse.loadFailedTitle'), hint: t('browse.loadFailedHint') }
      }
      retryMore={t('browse.retryMore')}
      onRefresh={() => Promise.all([query.refetch(), sponsored.refetch()])}
    />
  )
}

function Tile({ tile }: { tile: ListingTile }) {
  const { t } = useTranslation('market', { keyPrefix: 'listingsPane' })
  const scaleName = useLiveText(scaleLabel)
  const push = useGuardedPush()
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => push({ pathname: '/listings/[id]', params: { id: tile.id } })}
      className="active:opacity-70"
    >
      <StoredPhoto bucket="listing-images" path={tile.thumb} className="rounded-2xl" />
      {tile.sponsored && (
        <Text className="absolute left-2 top-2 overflow-hidden rounded-full bg-black/60 px-2 py-0.5 text-2xs font-semibold text-white">
          {t('sponsored')}
        </Text>
      )}
      <Text numberOfLines={1} className="mt-2 text-sm font-semibold text-ink">
        {tile.name ?? t('unnamed')}
      </Text>
      <View className="flex-row items-baseline justify-between gap-2">
        <Text className="text-base text-ink font-display-medium">{ntd(tile.price)}</Text>
        {!!tile.scale && (
          <Text numberOfLines={1} className="shrink text-xs text-muted">
            {scaleName(tile.scale)}
          </Text>
        )}
      </View>
    </Pressable>
  )
}

/** Posts whose authors sell what they show, in a row above the listings. */
function SalePosts({ search }: { search: MarketSearch }) {
  const { t } = useTranslation('market', { keyPrefix: 'listingsPane' })
  const { data: tiles } = useMarketSalePosts(search)
  if (!tiles?.length) return null
  return (
    <View className="gap-3 pb-5 pt-1">
      <View className="flex-row flex-wrap items-baseline gap-x-3 px-4">
        <Text accessibilityRole="header" className="text-lg font-bold text-ink">
          {t('saleHeading')}
        </Text>
        {tiles.length === SALE_POSTS_MAX && (
          <Text className="text-xs text-muted">{t('saleLimit', { count: SALE_POSTS_MAX })}</Text>
        )}
      </View>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingHorizontal: 16, gap: 12 }}
      >
        {tiles.map((tile) => (
          <SaleTileCard key={tile.id} tile={tile} />
        ))}
      </ScrollView>
    </View>
  )
}
