import { createURL } from 'expo-linking'
import { useRouter } from 'expo-router'
import { openAuthSessionAsync } from 'expo-web-browser'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert, Keyboard, View } from 'react-native'

import { BrandWordmark } from '@/components/core/BrandWordmark'
import { CentredText } from '@/components/core/CentredText'
import { LanguageSwitcher } from '@/components/core/LanguageSwitcher'
import { DEMO_REVIEW_EMAIL, LEGAL_URLS } from '@/lib/core/addresses'
import { supabase } from '@/lib/core/backend/supabase'
import { useIsMounted } from '@/lib/core/isMounted'
import { userMessage } from '@/lib/core/texts/errors'
import { useThemeColors } from '@/lib/core/theme'
import { HCAPTCHA_MISCONFIGURED, type CaptchaHandle } from '@/lib/shell/captcha'
import {
  sendEmailCode,
  verifyEmailCode,
  type EmailCodeContext,
  type SentKind,
} from '@/lib/shell/emailSignIn'
import {
  OAUTH_PATH,
  oauthFailedKey,
  signInWithOAuthProvider,
  type OAuthProvider,
} from '@/lib/shell/oauth'
import { clearOtpCooldown } from '@/lib/shell/otpCooldown'
import { useResendCountdown } from '@/lib/shell/resendCountdown'

import { TextLink } from '@/components/core/TextLink'
import { AuthForm } from '@/components/shell/AuthPage'
import { Captcha } from '@/components/shell/Captcha'
import { LegalText } from '@/components/shell/LegalText'
import { CodeStep, EmailStep } from '@/components/shell/SignInSteps'

const RESEND_WAIT_S = 60

interface SignInProps {
  /** Called when the visitor wants to browse without an account. By default, the tabs open. */
  onBrowse?: () => void
  /** Why the visitor should sign in. Replaces the tagline. */
  contextHint?: string
}

/** The form to sign in or to sign up. `useRouteGating` then opens the next screen. */
export function SignIn({ onBrowse, contextHint }: SignInProps) {
  const { t } = useTranslation(['auth', 'common'])
  const router = useRouter()
  const { accent } = useThemeColors()
  const [email, setEmail] = useState('')
  const [code, setCode] = useState('')
  const [step, setStep] = useState<'email' | 'code'>('email')
  /** In progress: a code by email, or an external account. Kept until the profile has loaded. */
  const [busy, setBusy] = useState<'code' | 'account'>()
  const countdown = useResendCountdown((stored) =>
    setEmail((typed) => (typed.trim() ? typed : stored)),
  )
  const captcha = useRef<CaptchaHandle>(null)
  const inFlight = useRef(false)
  const isMounted = useIsMounted()

  const context = (): EmailCodeContext => ({
    auth: supabase.auth,
    captcha: () => captcha.current,
    setBusy: (busy) => setBusy(busy ? 'code' : undefined),
    alert: (title, message) => Alert.alert(title, message),
    isActive: isMounted,
    inFlight,
    errorMessage: (error) => userMessage(error),
    demoEmail: DEMO_REVIEW_EMAIL,
  })

  function handleSent(kind: SentKind, seconds = RESEND_WAIT_S) {
    if (kind !== 'demo') countdown.start(seconds, email)
    // A new code ends the one before.
    if (kind === 'otp') setCode('')
    setStep('code')
  }

  async function signInWith(provider: OAuthProvider) {
    setBusy('account')
    let isSignedIn = false
    try {
      isSignedIn = await signInWithOAuthProvider(provider, {
        auth: supabase.auth,
        nativeRedirect: () => createURL(OAUTH_PATH),
        openAuthSession: openAuthSessionAsync,
      })
    } catch (error) {
      Alert.alert(t(oauthFailedKey(provider)), userMessage(error, t('common:error.tryLater')))
    }
    if (!isSignedIn) setBusy(undefined)
  }

  return (
    <>
      <AuthForm>
        <View className="items-center gap-3 pb-8">
          <BrandWordmark height={30} color={accent} />
          <CentredText className="text-base text-muted">
            {contextHint ?? t('signIn.tagline')}
          </CentredText>
        </View>
        {step === 'email' ? (
          <EmailStep
            email={email}
            onChange={setEmail}
            busy={busy}
            seconds={countdown.seconds}
            onSend={() =>
              void sendEmailCode(
                { email, captchaMisconfigured: HCAPTCHA_MISCONFIGURED },
                context(),
                handleSent,
              )
            }
            onHaveCode={() => setStep('code')}
            onOAuth={(provider) => void signInWith(provider)}
          />
        ) : (
          <CodeStep
            email={email}
            code={code}
            onChange={setCode}
            busy={!!busy}
            onSubmit={() => {
              // The next page may ask for a code too, and makes room only for a keyboard that opens.
              Keyboard.dismiss()
              void verifyEmailCode({ email, code }, context(), () => void clearOtpCooldown())
            }}
            onChangeEmail={() => setStep('email')}
          />
        )}
        <CentredText className="px-2 pt-6 text-xs text-muted">
          <LegalText text="signIn.consent" documents={LEGAL_URLS} />
        </CentredText>
        <View className="gap-1 pt-4">
          <TextLink
            link
            label={t('browse.start')}
            onPress={onBrowse ?? (() => router.replace('/(tabs)'))}
          />
          <LanguageSwitcher />
        </View>
      </AuthForm>
      <Captcha ref={captcha} />
    </>
  )
}
