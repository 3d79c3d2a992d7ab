import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Tag } from '@/components/core/Tag'
import { MarketFilter, type MarketPaneProps } from '@/components/market/MarketFilter'
import { TradeRow } from '@/components/market/TradeRow'
import { useNow } from '@/lib/core/clock'
import { refreshFromTop } from '@/lib/core/lists/pagedList'
import { uniqueById } from '@/lib/core/lists/uniqueById'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { ntd } from '@/lib/core/texts/money'
import { scaleLabel } from '@/lib/core/texts/options'
import { useFeaturedOrders, useOpenOrders, type OpenOrder } from '@/lib/group-orders/browse'
import { browseCountdown, useSearchTerm } from '@/lib/market/browse'

/** The group orders that are open for joins; members only. */
export function GroupOrdersBrowsePane(filter: MarketPaneProps) {
  const { t } = useTranslation('market')
  const search = { term: useSearchTerm(filter.search), cat: filter.cat, scale: filter.scale }
  const { query, queryKey } = useOpenOrders(search)
  const featured = useFeaturedOrders(search)
  // Promoted orders alone would hide that loading the others has failed.
  const promoted = query.data ? featured.orders : []
  const promotedIds = new Set(promoted.map(({ id }) => id))
  return (
    <PagedList
      query={query}
      rows={uniqueById([...promoted, ...(query.data ?? [])])}
      header={<MarketFilter {...filter} placeholder={t('groupOrdersPane.placeholder')} />}
      renderItem={({ item }) => <OrderRow order={item} isFeatured={promotedIds.has(item.id)} />}
      empty={<EmptyState title={t('groupOrdersPane.emptyTitle')} hint={t('browse.emptyHint')} />}
      failed={{ title: t('browse.loadFailedTitle'), hint: t('browse.loadFailedHint') }}
      retryMore={t('browse.retryMore')}
      onRefresh={() =>
        Promise.all([refreshFromTop(queryKey), search.term ? null : featured.refetch()])
      }
    />
  )
}

function OrderRow({ order, isFeatured }: { order: OpenOrder; isFeatured: boolean }) {
  const { t } = useTranslation('market')
  const push = useGuardedPush()
  const now = useNow()
  const countdown = useLiveText(browseCountdown)
  const scaleName = useLiveText(scaleLabel)
  const { id, scale, group_order_images: images } = order
  // Null once the account is gone, whatever the generated type says.
  const organizer = order.profiles as OpenOrder['profiles'] | null
  const name = organizer?.display_name || organizer?.username
  return (
    <TradeRow
      bucket="group-order-images"
      // Prefers the photo of an item to one of the whole order.
      path={(images.find((image) => image.item_id) ?? images[0])?.storage_path}
      title={order.title}
      titleLines={2}
      highlight={isFeatured && t('groupOrdersPane.featured')}
      onPress={() => push({ pathname: '/group-orders/[id]', params: { id } })}
    >
      <Text className="text-base text-ink font-display-medium">
        {t('browse.priceFrom', { price: ntd(order.unit_price) })}
      </Text>
      <View className="flex-row gap-2">
        <Text numberOfLines={1} className="shrink text-sm text-muted">
          {t('groupOrdersPane.meta', {
            count: order.joiner_count,
            countdown: countdown(order.close_at, now, 'Closed'),
          })}
        </Text>
        {!!scale && <Text className="text-sm text-muted">{scaleName(scale)}</Text>}
      </View>
      {!!name && (
        <View className="flex-row flex-wrap items-center gap-x-2 gap-y-1">
          <Text numberOfLines={1} className="shrink text-sm text-muted">
            {t('groupOrdersPane.organizer', { name })}
          </Text>
          {organizer?.founding_host && <Tag label={t('groupOrdersPane.foundingHost')} />}
        </View>
      )}
    </TradeRow>
  )
}
