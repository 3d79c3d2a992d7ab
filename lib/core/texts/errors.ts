import { translateDbMessage } from '@/lib/core/texts/dbMessages'
import { i18n } from '@/lib/core/texts/i18n'

/** A failure whose message is already the sentence to show. */
export class UserFacingError extends Error {
  override name = 'UserFacingError'
}

export function rawErrorMessage(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value !== 'object' || value === null || !('message' in value)) return ''
  return String(value.message)
}

/** The code that the backend gives a failure. */
export const codeOf = (value: unknown): unknown =>
  typeof value === 'object' && value !== null && 'code' in value ? value.code : undefined

/** The storage service's message when an upload quota is exceeded. */
const UPLOAD_QUOTA = /database error, code:\s*P0001/i

/** The texts to show for error messages. The first pattern that matches applies. */
const RULES = [
  [/captcha/i, 'errors:captcha'],
  [UPLOAD_QUOTA, 'errors:uploadLimitReached'],
  [/太頻繁|rate.?limit|P0001/i, 'errors:rateLimited'],
  [/blocked|封鎖/i, 'errors:blocked'],
  [
    /row-level security|\bpolicy\b|meets_market|market_post_gate|permission denied|42501/i,
    'errors:forbidden',
  ],
  [/duplicate|already exists|unique constraint|23505/i, 'errors:duplicate'],
  [/not authenticated|JWT|"exp" claim|invalid token|無效|未登入/i, 'errors:sessionInvalid'],
  [/network|fetch failed|timeout|連線|網路/i, 'errors:network'],
] as const

/** Whether the backend refused because the second factor is still due. */
export function isAalRequiredError(value: unknown): boolean {
  return codeOf(value) === '42501' && /兩步驟|AAL2/.test(rawErrorMessage(value))
}

/** One sentence in the user's language for anything thrown. */
export function userMessage(value: unknown, fallback?: string | null): string {
  const otherwise = fallback ?? i18n.t('errors:generic')
  const message = rawErrorMessage(value)
  if (value instanceof UserFacingError) return message || otherwise
  if (isAalRequiredError(value)) return i18n.t('errors:aalRequired')
  const rule = RULES.find(([pattern]) => pattern.test(message))
  return rule ? i18n.t(rule[1]) : otherwise
}

const RULE_MESSAGE_MAX = 200
const CJK_IDEOGRAPH = /[\u4e00-\u9fff]/
const SNAKE_CASE = /[A-Za-z0-9]_[A-Za-z0-9_]/

/** Whether a message of the backend is meant for users: those are short and in Chinese. */
export const isSentence = (message: string) =>
  message.length <= RULE_MESSAGE_MAX && CJK_IDEOGRAPH.test(message)

/** Returns the translated message of a business rule; null for every other failure. */
export function ruleMessage(value: unknown): string | null {
  if (codeOf(value) !== 'P0001') return null
  const message = rawErrorMessage(value).trim()
  return isSentence(message) && !SNAKE_CASE.test(message) ? translateDbMessage(message) : null
}

/** Like `userMessage`, but a business rule shows the backend's own message. */
export function userMessageWithRule(value: unknown, fallback?: string | null): string {
  return ruleMessage(value) ?? userMessage(value, fallback)
}

export type FailureLevel = 'warning' | 'error'
type FailureReporter = (error: unknown, context: string, level?: FailureLevel) => void

let crashReporter: FailureReporter | undefined

/** Also sends background failures to the crash reporter, once that has started. */
export function setFailureReporter(reporter: FailureReporter | undefined): void {
  crashReporter = reporter
}

/** Reports a failure that isn't shown to the user. Never throws. */
export function reportBackgroundFailure(
  error: unknown,
  context: string,
  level?: FailureLevel,
): void {
  try {
    const log = level === 'warning' ? console.warn : console.error
    log(context, error)
    crashReporter?.(error, context, level)
  } catch {
    // If reporting fails, there is nowhere to report that.
  }
}
