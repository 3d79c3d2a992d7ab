import type { AuthError, SupabaseClient } from '@supabase/supabase-js'

import { rawErrorMessage, UserFacingError } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

import type { CaptchaHandle } from '@/lib/shell/captcha'

/** What the sign-in with an e-mailed code needs from its screen. */
export interface EmailCodeContext {
  auth: Pick<SupabaseClient['auth'], 'signInWithOtp' | 'signInWithPassword' | 'verifyOtp'>
  captcha: () => CaptchaHandle | null | undefined
  setBusy: (busy: boolean) => void
  alert: (title: string, message: string) => void
  /** False once the screen has gone; nothing is shown or set from then on. */
  isActive: () => boolean
  /** Set while a code is sent or checked, so that a second press does nothing. */
  inFlight: { current: boolean }
  errorMessage: (error: unknown) => string
  /** The store reviewer's address in lower case, which has a password; empty if there is none. */
  demoEmail: string
}

/**
 * `otp`: a code was sent. `recent`: the last code is still valid, and a new one can be requested
 * after some seconds. `demo`: the address has a password, so nothing was sent.
 */
export type SentKind = 'otp' | 'recent' | 'demo'

export const captchaMissingTitle = () => i18n.t('auth:otp.captchaMissingTitle')
export const captchaMissingSend = () => i18n.t('auth:otp.captchaMissingSend')
export const captchaMissingVerify = () => i18n.t('auth:otp.captchaMissingVerify')
export const recentlySentTitle = () => i18n.t('auth:otp.recentlySentTitle')
export const recentlySentMsg = () => i18n.t('auth:otp.recentlySentBody')

const TOO_SOON = /only request this after (\d+) seconds?/i
const LONGEST_WAIT_S = 120

/** The seconds to wait before another code can be requested; null for any other error. */
export function recentlySentSeconds(error: unknown): number | null {
  const seconds = Number(TOO_SOON.exec(rawErrorMessage(error))?.[1])
  return seconds >= 1 && seconds <= LONGEST_WAIT_S ? seconds : null
}

const isDemo = (email: string, { demoEmail }: EmailCodeContext) =>
  demoEmail !== '' && email.toLowerCase() === demoEmail

async function captchaToken({ captcha }: EmailCodeContext): Promise<string | null> {
  try {
    return (await captcha()?.getToken()) ?? null
  } catch {
    return null
  }
}

/**
 * Runs one request at a time, and shows its errors under `failureTitle`. After `signed-in`, the
 * screen stays busy: the app moves on once the profile has loaded.
 */
async function runAlone(
  context: EmailCodeContext,
  failureTitle: string,
  request: () => Promise<'signed-in' | void>,
): Promise<void> {
  if (context.inFlight.current) return
  context.inFlight.current = true
  context.setBusy(true)
  let isSignedIn = false
  try {
    isSignedIn = (await request()) === 'signed-in'
  } catch (error) {
    if (context.isActive()) context.alert(failureTitle, context.errorMessage(error))
  } finally {
    context.inFlight.current = false
    if (context.isActive() && !isSignedIn) context.setBusy(false)
  }
}

export async function sendEmailCode(
  input: { email: string; captchaMisconfigured: boolean },
  context: EmailCodeContext,
  onSent: (kind: SentKind, seconds?: number) => void,
): Promise<void> {
  const email = input.email.trim()
  if (isDemo(email, context)) return onSent('demo')
  if (input.captchaMisconfigured) {
    context.alert(i18n.t('auth:otp.unavailableTitle'), i18n.t('auth:otp.unavailableBody'))
    return
  }
  await runAlone(context, i18n.t('auth:otp.sendFailed'), async () => {
    const token = await captchaToken(context)
    if (!context.isActive()) return
    if (!token) return context.alert(captchaMissingTitle(), captchaMissingSend())

    const { error } = await context.auth.signInWithOtp({
      email,
      options: { shouldCreateUser: true, captchaToken: token },
    })
    if (!context.isActive()) return
    if (!error) return onSent('otp')
    const seconds = recentlySentSeconds(error)
    if (seconds === null) throw error
    context.alert(recentlySentTitle(), recentlySentMsg())
    onSent('recent', seconds)
  })
}

export async function verifyEmailCode(
  input: { email: string; code: string },
  context: EmailCodeContext,
  onVerified?: () => void,
): Promise<void> {
  const email = input.email.trim()
  const code = input.code.trim()
  await runAlone(context, i18n.t('auth:otp.verifyFailed'), async () => {
    let answer: { error: AuthError | null }
    if (isDemo(email, context)) {
      const token = await captchaToken(context)
      if (!context.isActive()) return
      if (!token) return context.alert(captchaMissingTitle(), captchaMissingVerify())
      answer = await context.auth.signInWithPassword({
        email,
        password: code,
        options: { captchaToken: token },
      })
    } else {
      answer = await context.auth.verifyOtp({ email, token: code, type: 'email' })
    }
    if (answer.error?.code === 'otp_expired') {
      // The auth service reports a mistyped code as expired, too.
      throw new UserFacingError(i18n.t('auth:mfa.verifyFailedFallback'))
    }
    if (answer.error) throw answer.error
    if (context.isActive()) onVerified?.()
    return 'signed-in'
  })
}
