/*
 * Lets a member type a username and shows how its check stands, with a mark inside the field and a
 * note below it. The component keeps no state: the parent passes the value and the status, and
 * hears of changes through `onChange`.
 */
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Icon } from '@/components/core/Icon'
import { Spinner } from '@/components/core/Spinner'
import { TextField } from '@/components/core/TextField'
import { useThemeColors } from '@/lib/core/theme'
import type { UsernameStatus } from '@/lib/shell/usernameCheck'

interface UsernameFieldProps {
  value: string
  onChange: (username: string) => void
  status: UsernameStatus
}

export function UsernameField({ value, onChange, status }: UsernameFieldProps) {
  const { t } = useTranslation('auth')
  // Any status that passes this test also serves as a translation key under `onboarding.username`,
  // so a new one needs a text there. The note has the error colour unless the status is
  // `available`.
  const hasNote = status !== 'idle' && status !== 'checking'
  return (
    <View className="gap-1.5">
      <TextField
        label={t('onboarding.usernameLabel')}
        value={value}
        onChangeText={onChange}
        changesLetters
        placeholder="figure_lover"
        autoCapitalize="none"
        autoCorrect={false}
        right={<StatusMark status={status} />}
      />
      {/* Always takes up a line, so that the form doesn't jump while a name is checked. */}
      <Text
        accessibilityLiveRegion="polite"
        className={`min-h-[18px] text-xs ${status === 'available' ? 'text-accent' : 'text-heart'}`}
      >
        {hasNote && t(`onboarding.username.${status}`)}
      </Text>
    </View>
  )
}

function StatusMark({ status }: { status: UsernameStatus }) {
  const { muted } = useThemeColors()
  if (status === 'checking') return <Spinner color={muted} />
  if (status === 'available') return <Icon name="checkmark-circle" className="text-accent" />
  if (status === 'invalid' || status === 'taken') {
    return <Icon name="close-circle" className="text-heart" />
  }
  // Reached by `idle`, and by any status without a mark of its own.
  return null
}
