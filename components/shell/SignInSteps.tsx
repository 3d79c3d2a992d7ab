import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { TextField } from '@/components/core/TextField'
import type { OAuthProvider } from '@/lib/shell/oauth'

import { CodeField } from '@/components/core/CodeField'
import { TextLink } from '@/components/core/TextLink'
import { GoogleButton } from '@/components/shell/GoogleButton'

const DISCORD_LOGIN_ENABLED: boolean = false

interface EmailStepProps {
  email: string
  onChange: (email: string) => void
  busy?: 'code' | 'account'
  /** Seconds until another code can be requested. */
  seconds: number
  onSend: () => void
  onHaveCode: () => void
  onOAuth: (provider: OAuthProvider) => void
}

export function EmailStep({
  email,
  onChange,
  busy,
  seconds,
  onSend,
  onHaveCode,
  onOAuth,
}: EmailStepProps) {
  const { t } = useTranslation('auth')
  const isWaiting = seconds > 0
  const hasAddress = email.includes('@')
  const canSend = hasAddress && !busy && !isWaiting
  return (
    <View className="gap-4">
      <TextField
        label="Email"
        icon="mail-outline"
        value={email}
        onChangeText={onChange}
        onSubmitEditing={() => canSend && onSend()}
        placeholder="you@example.com"
        keyboardType="email-address"
        inputMode="email"
        autoComplete="email"
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="send"
      />
      <View className="gap-1">
        <Button
          size="lg"
          label={
            busy === 'code'
              ? t('signIn.sending')
              : isWaiting
                ? t('signIn.resendIn', { seconds })
                : t('signIn.sendCode')
          }
          loading={busy === 'code'}
          disabled={!canSend && busy !== 'code'}
          onPress={onSend}
        />
        {isWaiting && !busy && (
          <TextLink label={t('signIn.haveCode')} disabled={!hasAddress} onPress={onHaveCode} />
        )}
      </View>
      <View className="flex-row items-center gap-3">
        <View className="h-px flex-1 bg-line" />
        <Text className="text-sm text-muted">{t('signIn.or')}</Text>
        <View className="h-px flex-1 bg-line" />
      </View>
      <GoogleButton
        label={t('signIn.google')}
        disabled={!!busy}
        onPress={() => onOAuth('google')}
      />
      {DISCORD_LOGIN_ENABLED && (
        <Button
          size="lg"
          variant="secondary"
          icon="logo-discord"
          label={t('signIn.discord')}
          disabled={!!busy}
          onPress={() => onOAuth('discord')}
        />
      )}
    </View>
  )
}

interface CodeStepProps {
  email: string
  code: string
  onChange: (code: string) => void
  busy: boolean
  onSubmit: () => void
  onChangeEmail: () => void
}

export function CodeStep({ email, code, onChange, busy, onSubmit, onChangeEmail }: CodeStepProps) {
  const { t } = useTranslation('auth')
  const prompt = t('signIn.codePrompt', { email })
  const isComplete = code.length === 6
  return (
    <View className="gap-4">
      <CentredText className="text-base text-ink">{prompt}</CentredText>
      <CodeField
        label={prompt}
        value={code}
        onChange={onChange}
        onSubmit={() => isComplete && !busy && onSubmit()}
      />
      <Button
        size="lg"
        label={busy ? t('verifying') : t('signIn.submit')}
        loading={busy}
        disabled={!isComplete}
        onPress={onSubmit}
      />
      <TextLink label={t('signIn.changeEmail')} onPress={onChangeEmail} />
    </View>
  )
}
