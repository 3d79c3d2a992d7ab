import { AuthApiError } from '@supabase/supabase-js'

import { userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

import {
  recentlySentSeconds,
  sendEmailCode,
  verifyEmailCode,
  type EmailCodeContext,
} from '@/lib/shell/emailSignIn'

const tooSoon = (seconds: number) =>
  new Error(`For security purposes, you can only request this after ${seconds} seconds.`)
const ok = { data: {}, error: null }

function screen(
  changes: Partial<Pick<EmailCodeContext, 'captcha' | 'isActive' | 'demoEmail'>> = {},
) {
  const auth = {
    signInWithOtp: jest.fn().mockResolvedValue(ok),
    signInWithPassword: jest.fn().mockResolvedValue(ok),
    verifyOtp: jest.fn().mockResolvedValue(ok),
  }
  const context = {
    auth,
    captcha: () => ({ getToken: async () => 'token' }),
    setBusy: jest.fn(),
    alert: jest.fn(),
    isActive: () => true,
    inFlight: { current: false },
    errorMessage: (error: unknown) => userMessage(error),
    demoEmail: 'reviewer@example.com',
    ...changes,
  }
  const onSent = jest.fn()
  const send = (email: string, captchaMisconfigured = false) =>
    sendEmailCode({ email, captchaMisconfigured }, context, onSent)
  return { auth, context, onSent, send }
}

test.each([
  [tooSoon(1), 1],
  [{ message: 'You can ONLY request this after 120 Seconds' }, 120],
  [tooSoon(0), null],
  [tooSoon(121), null],
  [new Error('rate limit'), null],
  [null, null],
])('the wait in the error %p', (error, seconds) => {
  expect(recentlySentSeconds(error)).toBe(seconds)
})

test('two quick presses send one code, with a captcha token', async () => {
  const { auth, context, onSent, send } = screen()
  await Promise.all([send(' mei@example.com '), send('mei@example.com')])
  expect(auth.signInWithOtp.mock.calls).toEqual([
    [{ email: 'mei@example.com', options: { shouldCreateUser: true, captchaToken: 'token' } }],
  ])
  expect(onSent.mock.calls).toEqual([['otp']])
  expect(context.inFlight.current).toBe(false)
  expect(context.setBusy.mock.calls).toEqual([[true], [false]])
})

test.each([
  ['sendFailed', { error: tooSoon(300) }, []],
  ['sendFailed', new Error('offline'), []],
  ['recentlySentTitle', { error: tooSoon(30) }, [['recent', 30]]],
] as const)('a refusal is shown as %s', async (title, answer, reported) => {
  const { auth, context, onSent, send } = screen()
  if (answer instanceof Error) auth.signInWithOtp.mockRejectedValue(answer)
  else auth.signInWithOtp.mockResolvedValue(answer)
  await send('mei@example.com')
  expect(context.alert.mock.calls).toEqual([[i18n.t(`auth:otp.${title}`), expect.any(String)]])
  expect(onSent.mock.calls).toEqual(reported)
})

test.each([
  ['no widget', () => null],
  ['a widget without a token', () => ({ getToken: async () => null })],
  ['a widget that fails', () => ({ getToken: () => Promise.reject(new Error('no web view')) })],
])('without a captcha token nothing is sent: %s', async (_name, captcha) => {
  const { auth, context, send } = screen({ captcha })
  await send('mei@example.com')
  expect(auth.signInWithOtp).not.toHaveBeenCalled()
  expect(context.alert.mock.calls[0][0]).toBe(i18n.t('auth:otp.captchaMissingTitle'))
})

test("a closed screen shows nothing more, and doesn't block the next request", async () => {
  let active = true
  const { auth, context, onSent, send } = screen({ isActive: () => active })
  auth.signInWithOtp.mockImplementation(async () => {
    active = false
    return { error: new Error('refused') }
  })
  await send('mei@example.com')
  expect(context.alert).not.toHaveBeenCalled()
  expect(onSent).not.toHaveBeenCalled()
  expect(context.setBusy.mock.calls).toEqual([[true]])
  expect(context.inFlight.current).toBe(false)
})

test('the store reviewer signs in with a password, even with a misconfigured captcha', async () => {
  const { auth, context, onSent, send } = screen()
  await send(' Reviewer@Example.com', true)
  expect(onSent.mock.calls).toEqual([['demo']])
  await verifyEmailCode({ email: 'Reviewer@Example.com ', code: '123456' }, context)
  expect(auth.signInWithOtp).not.toHaveBeenCalled()
  expect(auth.signInWithPassword).toHaveBeenCalledWith({
    email: 'Reviewer@Example.com',
    password: '123456',
    options: { captchaToken: 'token' },
  })
})

test('without a store reviewer, no address can sign in with a password', async () => {
  const { auth, context, onSent, send } = screen({ demoEmail: '' })
  await send(' ')
  await verifyEmailCode({ email: ' ', code: '123456' }, context)
  expect(onSent.mock.calls).toEqual([['otp']])
  expect(auth.signInWithPassword).not.toHaveBeenCalled()
})

test('a mailed code is checked; after a right one the screen stays busy', async () => {
  const { auth, context } = screen()
  const onVerified = jest.fn()
  const refusal = new AuthApiError('Token has expired or is invalid', 403, 'otp_expired')
  auth.verifyOtp.mockResolvedValueOnce({ error: refusal })
  await verifyEmailCode({ email: ' mei@example.com', code: '123456 ' }, context, onVerified)
  expect(context.alert.mock.calls).toEqual([
    [i18n.t('auth:otp.verifyFailed'), i18n.t('auth:mfa.verifyFailedFallback')],
  ])
  expect(context.setBusy).toHaveBeenLastCalledWith(false)
  expect(onVerified).not.toHaveBeenCalled()

  await verifyEmailCode({ email: ' mei@example.com', code: '123456 ' }, context, onVerified)
  expect(auth.verifyOtp).toHaveBeenLastCalledWith({
    email: 'mei@example.com',
    token: '123456',
    type: 'email',
  })
  expect(onVerified).toHaveBeenCalledTimes(1)
  expect(context.setBusy).toHaveBeenLastCalledWith(true)
})
