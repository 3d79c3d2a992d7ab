import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert, Pressable, Text, View } from 'react-native'
import { SvgXml } from 'react-native-svg'

import { FactorHeading } from '@/components/account/FactorHeading'
import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { CodeField } from '@/components/core/CodeField'
import { Icon } from '@/components/core/Icon'
import { TextLink } from '@/components/core/TextLink'
import { isFactorNotFound, qrMarkup, verifyCode, type Enrolment } from '@/lib/account/authenticator'
import { useIsMounted } from '@/lib/core/isMounted'
import { copyText } from '@/lib/core/screens/shareLinks'
import { userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

const QR_SIZE = 208
const COPIED_MS = 1500

interface AuthenticatorSetupProps {
  enrolment: Enrolment
  /** The secret isn't valid any more: the parent has to get another one. */
  onExpired: () => void
  onDone: () => void
  onCancel: () => void
}

/** Shows the secret for an authenticator app, then checks a first code from that app. */
export function AuthenticatorSetup({
  enrolment,
  onExpired,
  onDone,
  onCancel,
}: AuthenticatorSetupProps) {
  const { t } = useTranslation(['auth', 'common'])
  const [code, setCode] = useState('')
  const isShown = useIsMounted()
  const verifying = useMutation({
    mutationFn: () => verifyCode(enrolment.factorId, code),
    onSuccess: () => {
      onDone()
      Alert.alert(
        i18n.t('auth:twoFactor.enroll.doneTitle'),
        i18n.t('auth:twoFactor.enroll.doneBody'),
      )
    },
    onError: (error) => {
      const isExpired = isFactorNotFound(error)
      // The member has cancelled the set-up meanwhile, so it must not start again.
      if (isExpired && !isShown()) return
      Alert.alert(
        i18n.t('auth:twoFactor.verifyFailedTitle'),
        isExpired
          ? i18n.t('auth:twoFactor.enroll.expired')
          : userMessage(error, i18n.t('auth:twoFactor.verifyFailedFallback')),
      )
      if (isExpired) onExpired()
    },
  })
  const canSubmit = code.length === 6 && !verifying.isPending
  return (
    <>
      <FactorHeading
        icon="qr-code-outline"
        title={t('twoFactor.enroll.title')}
        intro={t('twoFactor.enroll.intro')}
      />
      {/* QR scanners need dark on white, also in dark mode. */}
      <View className="self-center rounded-2xl border border-line bg-white p-4">
        <SvgXml xml={qrMarkup(enrolment.qr)} width={QR_SIZE} height={QR_SIZE} />
      </View>
      <Secret secret={enrolment.secret} />
      <View className="gap-3">
        <CentredText className="text-sm font-semibold text-ink">
          {t('twoFactor.enroll.codePrompt')}
        </CentredText>
        <CodeField
          autoFocus={false}
          label={t('twoFactor.enroll.codePrompt')}
          value={code}
          onChange={setCode}
          onSubmit={() => canSubmit && verifying.mutate()}
        />
        <Button
          size="lg"
          label={t(verifying.isPending ? 'verifying' : 'twoFactor.enroll.submit')}
          loading={verifying.isPending}
          disabled={code.length !== 6}
          onPress={() => verifying.mutate()}
        />
        <TextLink quiet label={t('common:action.cancel')} onPress={onCancel} />
      </View>
    </>
  )
}

/** The secret as text, for an authenticator app on this phone, which can't scan its own screen. */
function Secret({ secret }: { secret: string }) {
  const { t } = useTranslation('auth')
  const [isCopied, setCopied] = useState(false)

  async function copy() {
    if (!(await copyText(secret))) {
      return Alert.alert(t('twoFactor.copyFailedTitle'), t('twoFactor.copyFailedBody'))
    }
    setCopied(true)
    setTimeout(() => setCopied(false), COPIED_MS)
  }
  return (
    <View className="gap-2">
      <CentredText className="text-sm text-muted">
        {t('twoFactor.enroll.manualKeyHint')}
      </CentredText>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={`${t('twoFactor.enroll.copy')}, ${secret}`}
        onPress={() => void copy()}
        className="flex-row items-center gap-3 rounded-xl border border-line bg-surface px-4 py-3 active:opacity-70"
      >
        <Text selectable className="min-w-0 flex-1 text-base tracking-widest text-ink">
          {secret}
        </Text>
        <Icon
          name={isCopied ? 'checkmark' : 'copy-outline'}
          size={18}
          className={isCopied ? 'text-success' : 'text-accent'}
        />
        <Text className={`text-sm font-semibold ${isCopied ? 'text-success' : 'text-accent'}`}>
          {t(isCopied ? 'twoFactor.enroll.copied' : 'twoFactor.enroll.copy')}
        </Text>
      </Pressable>
    </View>
  )
}
