import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { Sheet } from '@/components/core/Sheet'
import { TextField } from '@/components/core/TextField'
import { REVIEW_BODY_MAX } from '@/lib/market/reviews'

interface ReviewSubmitModalProps {
  visible: boolean
  revieweeName: string
  /** One to five. */
  rating: number
  onRatingChange: (rating: number) => void
  body: string
  onBodyChange: (body: string) => void
  submitting: boolean
  /** Whether the review was sent but got no response. */
  isUnanswered: boolean
  onCancel: () => void
  onSubmit: () => void
}

const RATINGS = [1, 2, 3, 4, 5]

/** The dialog to review somebody after a trade. `useReview` returns its props. */
export function ReviewSubmitModal({
  visible,
  revieweeName,
  rating,
  onRatingChange,
  body,
  onBodyChange,
  submitting,
  isUnanswered,
  onCancel,
  onSubmit,
}: ReviewSubmitModalProps) {
  const { t } = useTranslation(['review', 'common'])
  const isLocked = submitting || isUnanswered
  return (
    <Sheet
      visible={visible}
      onClose={onCancel}
      title={t('submit.title', { name: revieweeName })}
      action={null}
      footer={
        <View className="gap-3">
          {isUnanswered && !submitting && (
            <CentredText accessibilityLiveRegion="polite" className="text-sm text-danger">
              {t('common:error.unanswered')}
            </CentredText>
          )}
          <View className="flex-row gap-3">
            <Button
              variant="secondary"
              label={t('common:action.cancel')}
              disabled={submitting}
              onPress={onCancel}
            />
            <Button
              label={t(submitting ? 'submit.submitting' : 'submit.submit')}
              loading={submitting}
              onPress={onSubmit}
              className="flex-1"
            />
          </View>
        </View>
      }
    >
      <View className="gap-4 px-5">
        <View accessibilityRole="radiogroup" className="flex-row justify-center gap-1">
          {RATINGS.map((star) => (
            <Pressable
              key={star}
              accessibilityRole="radio"
              accessibilityLabel={`★ ${star}/5`}
              accessibilityState={{ checked: star === rating }}
              disabled={isLocked}
              onPress={() => onRatingChange(star)}
              className="h-14 w-14 items-center justify-center active:opacity-60"
            >
              <Text className={`text-4xl ${star <= rating ? 'text-accent' : 'text-tabInactive'}`}>
                {star <= rating ? '★' : '☆'}
              </Text>
            </Pressable>
          ))}
        </View>
        <TextField
          multiline
          placeholder={t('submit.placeholder')}
          value={body}
          onChangeText={onBodyChange}
          maxLength={REVIEW_BODY_MAX}
          editable={!isLocked}
        />
      </View>
    </Sheet>
  )
}
