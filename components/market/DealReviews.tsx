import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { ReviewCard } from '@/components/market/ReviewCard'
import { ReviewSubmitModal } from '@/components/market/ReviewSubmitModal'
import { useLiveText } from '@/lib/core/liveText'
import { personName } from '@/lib/core/people'
import { useGuestMode } from '@/lib/core/session'
import { dealReviewsKey, useDealReviews, type DealRecord, type DealRole } from '@/lib/market/deals'
import { useReview } from '@/lib/market/reviews'

/** How buyer and seller rate each other after a deal. */
export function DealReviews({ deal, role }: { deal: DealRecord; role: DealRole }) {
  const { t } = useTranslation('deal')
  const { memberUid } = useGuestMode()
  const nameOf = useLiveText(personName)
  const { data: reviews } = useDealReviews(deal.id, true)
  const { open, dialog } = useReview({ deal_id: deal.id }, dealReviewsKey(deal.id), {
    failed: t('alert.reviewFailed'),
    duplicate: t('alert.reviewDup'),
  })
  if (!reviews) return null

  const party = role === 'seller' ? deal.buyer : deal.seller
  const name = nameOf(party, t('partyFallback'))
  const own = reviews.find((review) => review.reviewer_id === memberUid)
  const theirs = party && reviews.find((review) => review.reviewer_id === party.id)
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-lg font-bold text-ink">
        {t('detail.reviewTitle')}
      </Text>
      {own ? (
        <ReviewCard label={t('detail.myReviewLabel')} rating={own.rating} body={own.body} />
      ) : (
        party && (
          <Button
            variant="secondary"
            label={t('detail.rateCounterparty', { name })}
            onPress={() => open({ id: party.id, name })}
          />
        )
      )}
      {theirs ? (
        <ReviewCard
          label={t('detail.theirReviewLabel', { name })}
          rating={theirs.rating}
          body={theirs.body}
        />
      ) : (
        <Text className="text-sm text-muted">{t('detail.notReviewedYet', { name })}</Text>
      )}
      <ReviewSubmitModal {...dialog} />
    </View>
  )
}
