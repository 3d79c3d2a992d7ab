import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { OrderStats } from '@/components/group-orders/OrderSummary'
import { ReviewCard } from '@/components/market/ReviewCard'
import { ReviewSubmitModal } from '@/components/market/ReviewSubmitModal'
import { TraderCard } from '@/components/market/TraderCard'
import { stamp } from '@/lib/core/clock'
import { useLiveText } from '@/lib/core/texts/liveText'
import { personName } from '@/lib/core/texts/people'
import { eventText, useGroupOrderEvents } from '@/lib/group-orders/changeLog'
import type { GroupOrderRecord } from '@/lib/group-orders/orders'
import { joinRate, useAskOrganizer, useGroupOrderStats } from '@/lib/group-orders/organizer'
import { useOrganizerReview } from '@/lib/group-orders/reviews'

/** Statistics for the organizer: views, inquiries, and how many viewers joined. */
export function HostStats({ orderId }: { orderId: string }) {
  const { t } = useTranslation('groupbuy')
  const { data: stats } = useGroupOrderStats(orderId)
  if (!stats) return null
  return (
    <View className="gap-2">
      <Text className="text-sm font-semibold text-ink">{t('detail.host.title')}</Text>
      <OrderStats
        stats={[
          [t('detail.host.viewers'), stats.viewers],
          [t('detail.host.viewDays'), stats.view_days],
          [t('detail.host.inquiries'), stats.inquiries],
          [t('detail.host.conversion'), joinRate(stats)],
        ]}
      />
      <Text className="text-xs text-muted">{t('detail.host.note')}</Text>
    </View>
  )
}

interface OrganizerProps {
  order: GroupOrderRecord
  isOwn: boolean
}

/** The order's organizer, with a button to send them a message. */
export function Organizer({ order, isOwn }: OrganizerProps) {
  const { t } = useTranslation('groupbuy')
  const ask = useAskOrganizer(order)
  const { organizer_id: id } = order
  // Null once the account is gone, whatever the generated type says.
  const profile = order.profiles as GroupOrderRecord['profiles'] | null
  return (
    <View className="gap-3">
      <TraderCard
        id={id}
        profile={profile}
        fallback={t('detail.organizer')}
        subtitle={t('detail.organizer')}
        action={t('detail.seeProfile')}
      >
        {profile?.founding_host && (
          <Text className="mt-1 self-start rounded-full bg-accent/10 px-2 py-0.5 text-2xs font-semibold text-accent">
            {t('detail.founding')}
          </Text>
        )}
      </TraderCard>
      {!isOwn && id && (
        <Button
          variant="secondary"
          icon="chatbubble-ellipses-outline"
          label={t(ask.isPending ? 'detail.inquire.pending' : 'detail.inquire.action')}
          disabled={ask.isPending}
          onPress={() => ask.mutate()}
        />
      )}
    </View>
  )
}

/** A joiner's review of the organizer, once the order is closed. */
export function OrganizerReview({
  order,
  hasJoined,
}: {
  order: GroupOrderRecord
  hasJoined: boolean
}) {
  const { t } = useTranslation('groupbuy')
  const nameOf = useLiveText(personName)
  const { open, dialog, written, isReviewable } = useOrganizerReview(order, hasJoined)
  const { organizer_id: id } = order
  // An organizer whose account is deleted can't be reviewed.
  if (!isReviewable || written === undefined || !id) return null
  const name = nameOf(order.profiles, t('detail.organizer'))
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-lg font-bold text-ink">
        {t('detail.review.title')}
      </Text>
      {written ? (
        <ReviewCard label={t('detail.review.mine')} rating={written.rating} body={written.body} />
      ) : (
        <Button
          variant="secondary"
          label={t('detail.review.action', { name })}
          onPress={() => open({ id, name })}
        />
      )}
      <ReviewSubmitModal {...dialog} />
    </View>
  )
}

/** The change log of the order, for everybody who may see the order. */
export function ChangeLog({ orderId }: { orderId: string }) {
  const { t } = useTranslation('groupbuy')
  const { data: events } = useGroupOrderEvents(orderId)
  const textOf = useLiveText(eventText)
  if (!events?.length) return null
  return (
    <View className="gap-3">
      <View className="gap-1">
        <Text accessibilityRole="header" className="text-lg font-bold text-ink">
          {t('detail.eventsTitle')}
        </Text>
        <Text className="text-sm text-muted">{t('detail.eventsNote')}</Text>
      </View>
      <Card className="gap-3 p-4">
        {events.map((event) => (
          <View key={event.id} className="gap-0.5">
            <Text className="text-sm font-semibold text-ink">{textOf(event, 'detail')}</Text>
            <Text className="text-xs text-muted">{stamp(event.created_at, 'M/D HH:mm')}</Text>
          </View>
        ))}
      </Card>
    </View>
  )
}
