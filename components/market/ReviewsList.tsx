import { useLocalSearchParams } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { EmptyState } from '@/components/core/EmptyState'
import { PagedList } from '@/components/core/lists/PagedList'
import { Page } from '@/components/core/Page'
import { PersonRow } from '@/components/core/PersonRow'
import { Tag } from '@/components/core/Tag'
import { Stars } from '@/components/market/ReviewCard'
import { stamp } from '@/lib/core/clock'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useReviews, useReviewsSummary, type ReviewRecord } from '@/lib/market/reviews'

/** The screen of all reviews that a member received. */
export function ReviewsList() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('review', { keyPrefix: 'list' })
  const query = useReviews(id)
  const summary = useReviewsSummary(id)
  return (
    <Page noScroll title={t('title')}>
      <PagedList
        query={query}
        header={summary.data && <Summary {...summary.data} />}
        renderItem={({ item }) => <Review review={item} />}
        empty={<EmptyState title={t('emptyTitle')} hint={t('emptyHint')} />}
        failed={{ title: t('loadFailed'), hint: t('loadFailedHint') }}
        onRefresh={() => Promise.all([query.refetch(), summary.refetch()])}
      />
    </Page>
  )
}

interface SummaryProps {
  rating_avg: number | null
  rating_count: number
}

function Summary({ rating_avg, rating_count }: SummaryProps) {
  const { t } = useTranslation('review', { keyPrefix: 'list' })
  if (!rating_count) return null
  return (
    <View className="flex-row items-baseline gap-3 px-4 py-4">
      <Text className="text-2xl text-ink font-display">
        <Text className="text-accent">★ </Text>
        {rating_avg?.toFixed(1) ?? '-'}
      </Text>
      <Text className="text-sm text-muted">{t('summaryCount', { count: rating_count })}</Text>
    </View>
  )
}

function Review({ review }: { review: ReviewRecord }) {
  const { t } = useTranslation('review', { keyPrefix: 'list' })
  const push = useGuardedPush()
  // Null once the account is gone, whatever the generated type says.
  const reviewer = review.reviewer as ReviewRecord['reviewer'] | null
  return (
    <Card className="pb-3">
      <PersonRow
        id={review.reviewer_id ?? ''}
        profile={reviewer}
        fallback={t('deletedUser')}
        subtitle={null}
        size={36}
        right={<RoleTag role={review.reviewee_role} />}
        onPress={
          reviewer ? () => push({ pathname: '/user/[id]', params: { id: reviewer.id } }) : undefined
        }
      >
        <View className="flex-row flex-wrap items-center gap-x-2">
          <Stars n={review.rating} />
          <Text className="text-xs text-muted">{stamp(review.created_at, 'YYYY/MM/DD')}</Text>
        </View>
      </PersonRow>
      <View className="gap-1 px-4">
        {!!review.item_label && (
          <Text numberOfLines={1} className="text-xs text-muted">
            {t('itemLabel', { label: review.item_label })}
          </Text>
        )}
        {!!review.body && <Text className="text-sm text-ink">{review.body}</Text>}
      </View>
    </Card>
  )
}

/** Whether the reviewed member was the seller or the buyer. */
function RoleTag({ role }: { role: string }) {
  const { t } = useTranslation('review', { keyPrefix: 'list.role' })
  return role === 'seller' ? <Tag label={t('seller')} /> : <Tag look="neutral" label={t('buyer')} />
}
