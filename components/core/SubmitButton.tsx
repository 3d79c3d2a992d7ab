import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { tapOnce } from '@/lib/core/screens/tapOnce'

interface SubmitButtonProps {
  label: string
  onPress: () => void
  /** The form is being sent. */
  busy: boolean
  /** Replaces the label while the form is being sent, for instance "Photo 1/3…". */
  progress?: string
  /** Picked photos are still being processed. */
  picking?: boolean
  /** The form was sent without a response: it may or may not have been stored. */
  isUnanswered?: boolean
  /** What keeps the form from being sent, in one sentence. */
  missing?: string | null
  /** Disables the button without a message. */
  disabled?: boolean
}

/** The submit button of a form, with a note about what is still missing. */
export function SubmitButton({
  label,
  onPress,
  busy,
  progress,
  picking = false,
  isUnanswered = false,
  missing,
  disabled = false,
}: SubmitButtonProps) {
  const { t } = useTranslation(['common', 'compose'])
  const text = busy
    ? progress || t('common:action.saving')
    : picking
      ? t('compose:picking.processing')
      : label
  const isIncomplete = !isUnanswered && !!missing
  return (
    <View className="gap-3">
      {!busy && (isUnanswered || isIncomplete) && (
        <CentredText accessibilityLiveRegion="polite" className="text-sm text-danger">
          {isUnanswered ? t('common:error.unanswered') : missing}
        </CentredText>
      )}
      <Button
        size="lg"
        label={text}
        loading={busy}
        disabled={!busy && (disabled || picking || isIncomplete)}
        onPress={() => tapOnce(onPress)}
      />
    </View>
  )
}
