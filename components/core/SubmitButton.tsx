import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { tapOnce } from '@/lib/core/screens/tapOnce'

interface SubmitButtonProps {
  label: string
  onPress: () => void
  /** The form is on its way. */
  busy: boolean
  /** How far it got, or that it is being sent. */
  progress?: string
  /** Picked photos are still being compared. */
  picking?: boolean
  /** It was sent, and nobody knows whether it arrived. */
  isUnanswered?: boolean
  /** What keeps the form from being sent, in one sentence. */
  missing?: string | null
  /** For reasons that need no words. */
  disabled?: boolean
}

/** The end of a form: its one filled button, and what is still to be filled in. */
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
