import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { TradeRow } from '@/components/market/TradeRow'
import { useNow } from '@/lib/core/clock'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useLiveText } from '@/lib/core/texts/liveText'
import { formatCountdown } from '@/lib/group-orders/orders'
import { useOwnOrders, type OwnOrder } from '@/lib/group-orders/ownOrders'

/** The group orders that the member runs, or ran. */
export function OwnOrders({ when }: { when: 'active' | 'history' }) {
  const { t } = useTranslation('deal')
  const orders = useOwnOrders(when)
  return (
    <PagedList
      {...orders}
      renderItem={({ item }) => <OwnOrderRow order={item} />}
      empty={
        when === 'active' ? (
          <EmptyState
            title={t('list.emptyGroupActiveTitle')}
            hint={t('list.emptyGroupActiveHint')}
          />
        ) : (
          <EmptyState
            title={t('list.emptyGroupHistoryTitle')}
            hint={t('list.emptyGroupHistoryHint')}
          />
        )
      }
      failed={{ title: t('loadFailed.title'), hint: t('loadFailed.hint') }}
      retryMore={t('loadFailed.retryMore')}
    />
  )
}

function OwnOrderRow({ order }: { order: OwnOrder }) {
  const { t } = useTranslation('deal')
  const push = useGuardedPush()
  const now = useNow()
  const countdown = useLiveText(formatCountdown)
  const isOpen = order.status === 'open'
  return (
    <TradeRow
      bucket="group-order-images"
      path={order.group_order_images[0]?.storage_path}
      title={order.title}
      titleLines={2}
      onPress={() => push({ pathname: '/group-orders/manage/[id]', params: { id: order.id } })}
    >
      <Text className="text-sm text-muted">{t('list.joiners', { count: order.joiner_count })}</Text>
      <Text className={`text-sm font-semibold ${isOpen ? 'text-accent' : 'text-danger'}`}>
        {isOpen
          ? countdown(order.close_at, now)
          : t(order.status === 'closed' ? 'list.groupClosed' : 'list.groupCancelled')}
      </Text>
    </TradeRow>
  )
}
