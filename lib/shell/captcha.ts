import { settings } from '@/lib/core/settings'

export const HCAPTCHA_SITE_KEY = settings.hcaptchaSiteKey
/** Turns e-mail sign-in off, with an explanation, in a build that has no working captcha. */
export const HCAPTCHA_MISCONFIGURED: boolean = false

/** How long a challenge may stay open. */
export const CAPTCHA_LIMIT_MS = 180_000

export interface CaptchaHandle {
  /** Returns a fresh token for one request; null if that fails for any reason. */
  getToken: () => Promise<string | null>
}

type CaptchaOutcome = { kind: 'ignore' } | { kind: 'token'; token: string } | { kind: 'failed' }

/** What a message of the captcha widget means. */
export function classifyHcaptchaMessage(data?: string, success?: boolean): CaptchaOutcome {
  // "open" only tells that a puzzle is on screen.
  if (!data || data === 'open') return { kind: 'ignore' }
  return success ? { kind: 'token', token: data } : { kind: 'failed' }
}
