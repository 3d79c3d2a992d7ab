import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { LanguageSwitcher } from '@/components/core/LanguageSwitcher'
import { userMessage } from '@/lib/core/texts/errors'
import { enterAppSafely, hasSession, passSecondFactor } from '@/lib/shell/secondFactor'
import { useSigningOut } from '@/lib/shell/signingOut'

import { CodeField } from '@/components/core/CodeField'
import { TextLink } from '@/components/core/TextLink'
import { AuthForm, AuthHeading } from '@/components/shell/AuthPage'

/** Asks a member with an authenticator for its code before any page opens. */
export function MfaChallenge() {
  const { t } = useTranslation(['auth', 'common'])
  const [code, setCode] = useState('')
  const [busy, setBusy] = useState(false)
  const [profileFailed, setProfileFailed] = useState(false)
  const { signOut } = useSigningOut()
  const isComplete = code.length === 6

  async function verify() {
    setBusy(true)
    try {
      setProfileFailed(!(await passSecondFactor(code)))
    } catch (error) {
      if (await hasSession()) {
        Alert.alert(t('mfa.verifyFailedTitle'), userMessage(error, t('mfa.verifyFailedFallback')))
      } else {
        Alert.alert(t('mfa.sessionExpiredTitle'), t('mfa.sessionExpiredBody'))
      }
    }
    setBusy(false)
  }

  async function retryProfile() {
    setBusy(true)
    setProfileFailed(!(await enterAppSafely()))
    setBusy(false)
  }

  return (
    <AuthForm>
      <View className="gap-6">
        <AuthHeading
          icon="shield-checkmark-outline"
          title={t('mfa.title')}
          body={t(profileFailed ? 'mfa.profileFailed' : 'mfa.instruction')}
        />
        {profileFailed ? (
          <Button
            size="lg"
            label={t(busy ? 'common:action.loading' : 'common:action.retry')}
            loading={busy}
            onPress={() => void retryProfile()}
          />
        ) : (
          <View className="gap-4">
            <CodeField
              label={t('mfa.title')}
              value={code}
              onChange={setCode}
              onSubmit={() => isComplete && !busy && void verify()}
            />
            <Button
              size="lg"
              label={t(busy ? 'verifying' : 'mfa.verify')}
              loading={busy}
              disabled={!isComplete}
              onPress={() => void verify()}
            />
          </View>
        )}
        <View className="gap-1">
          <TextLink quiet label={t('mfa.lostAuthenticator')} onPress={() => void signOut()} />
          <LanguageSwitcher />
        </View>
      </View>
    </AuthForm>
  )
}
