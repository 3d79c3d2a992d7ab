import type { QueryKey } from '@tanstack/react-query'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { ReviewCard } from '@/components/market/ReviewCard'
import { ReviewSubmitModal } from '@/components/market/ReviewSubmitModal'
import { useGuestMode } from '@/lib/core/session/session'
import { useReview, useTradeReviews, type Trade } from '@/lib/market/reviews'

interface TradeReviewsProps {
  trade: Trade
  /** The query key of the trade's reviews. */
  queryKey: QueryKey
  /** The other side of the trade; without an id once the account is gone. */
  party: { id: string | null | undefined; name: string }
  texts: {
    title: string
    mine: string
    give: string
    theirs: string
    notYet: string
    failed: string
    duplicate: string
  }
}

/** How the two sides of a finished trade rate each other. */
export function TradeReviews({ trade, queryKey, party: { id, name }, texts }: TradeReviewsProps) {
  const { memberUid } = useGuestMode()
  const { data: reviews, isError, refetch } = useTradeReviews(trade, queryKey)
  const { open, dialog } = useReview(trade, queryKey, texts)
  if (!reviews) return isError ? <RetryLine onPress={refetch} /> : null

  const own = reviews.find((review) => review.reviewer_id === memberUid)
  const theirs = reviews.find((review) => !!id && review.reviewer_id === id)
  return (
    <View className="gap-3">
      <Text accessibilityRole="header" className="text-lg font-bold text-ink">
        {texts.title}
      </Text>
      {own ? (
        <ReviewCard label={texts.mine} rating={own.rating} body={own.body} />
      ) : (
        !!id && <Button variant="secondary" label={texts.give} onPress={() => open({ id, name })} />
      )}
      {theirs ? (
        <ReviewCard label={texts.theirs} rating={theirs.rating} body={theirs.body} />
      ) : (
        <Text className="text-sm text-muted">{texts.notYet}</Text>
      )}
      <ReviewSubmitModal {...dialog} />
    </View>
  )
}
