import { AuthRetryableFetchError } from '@supabase/supabase-js'
import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { MfaChallenge } from '@/components/shell/MfaChallenge'
import { useSessionStore } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { beginAs, people, profileOf, sessionOf } from '@/lib/shell/fixture/members'

const mockSignOut = jest.fn()
jest.mock('@/lib/core/session/signOut', () => ({
  signOutAndUnregisterPushToken: () => mockSignOut(),
}))
const mockAuth = {
  getSession: jest.fn(),
  mfa: { listFactors: jest.fn(), challengeAndVerify: jest.fn() },
}
const mockProfile = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: {
    get auth() {
      return mockAuth
    },
    rpc: () => ({ single: () => mockProfile() }),
  },
}))

const factors = (...all: object[]) => ({ data: { all }, error: null })
const authenticator = { id: 'phone', factor_type: 'totp', status: 'verified' }
const found = { data: profileOf('mei'), error: null }
const unanswered = { data: null, error: { code: '', message: 'Network request failed' } }
const alert = jest.spyOn(Alert, 'alert').mockImplementation()

beforeEach(() => {
  jest.clearAllMocks()
  jest.spyOn(console, 'error').mockImplementation()
  mockAuth.getSession.mockResolvedValue({ data: { session: sessionOf('mei') } })
  mockAuth.mfa.listFactors.mockResolvedValue(factors(authenticator))
  mockAuth.mfa.challengeAndVerify.mockResolvedValue({ error: null })
  mockProfile.mockResolvedValue(found)
  beginAs(people.memberWithoutSecondFactor)
})

const isInside = () => !useSessionStore.getState().mfaRequired
const press = (name: string) =>
  act(async () => fireEvent.press(screen.getByRole('button', { name })))

async function enterCode() {
  render(<MfaChallenge />)
  const field = screen.getByPlaceholderText('123456')
  fireEvent.changeText(field, '12345')
  expect(screen.getByRole('button', { name: i18n.t('auth:mfa.verify') })).toBeDisabled()
  fireEvent.changeText(field, '123456')
  await press(i18n.t('auth:mfa.verify'))
}

test('the code is checked against the verified authenticator, not an unfinished one', async () => {
  const others = [
    { id: 'mobile', factor_type: 'phone', status: 'verified' },
    { id: 'left over', factor_type: 'totp', status: 'unverified' },
  ]
  mockAuth.mfa.listFactors.mockResolvedValue(factors(...others, authenticator))
  await enterCode()
  expect(mockAuth.mfa.challengeAndVerify).toHaveBeenCalledWith({
    factorId: 'phone',
    code: '123456',
  })
  expect(useSessionStore.getState()).toMatchObject({ mfaRequired: false, profile: { id: 'mei' } })
})

test('if the profile fails to load after an accepted code, a retry needs no new code', async () => {
  mockProfile.mockResolvedValueOnce(unanswered)
  await enterCode()
  expect(isInside()).toBe(false)
  screen.getByText(i18n.t('auth:mfa.profileFailed'))
  await press(i18n.t('common:action.retry'))
  expect(isInside()).toBe(true)
  expect(mockAuth.mfa.challengeAndVerify).toHaveBeenCalledTimes(1)
})

test('a member who signs out while the profile loads stays signed out', async () => {
  mockProfile.mockImplementation(async () => {
    beginAs(people.visitor)
    return found
  })
  await enterCode()
  expect(useSessionStore.getState()).toMatchObject({ session: null, profile: null })
})

test('a member without a profile gets in, to create one', async () => {
  mockProfile.mockResolvedValue({ data: null, error: { code: 'PGRST116' } })
  await enterCode()
  expect(isInside()).toBe(true)
})

test('the code is not checked after support has removed the authenticator', async () => {
  mockAuth.mfa.listFactors.mockResolvedValue(factors())
  await enterCode()
  expect(isInside()).toBe(true)
  expect(mockAuth.mfa.challengeAndVerify).not.toHaveBeenCalled()
})

test.each([
  [
    'a wrong code',
    () => mockAuth.mfa.challengeAndVerify.mockResolvedValue({ error: new Error('Invalid TOTP') }),
    'verifyFailedFallback',
  ],
  [
    'no authenticator and no profile',
    () => {
      mockAuth.mfa.listFactors.mockResolvedValue(factors())
      mockProfile.mockResolvedValue(unanswered)
    },
    'noFactor',
  ],
  [
    'a token that cannot be refreshed for now',
    () => {
      const error = new AuthRetryableFetchError('', 0)
      mockAuth.mfa.listFactors.mockResolvedValue({ data: null, error })
      mockAuth.getSession.mockResolvedValue({ data: { session: null }, error })
    },
    'verifyFailedFallback',
  ],
  [
    'a session that has ended',
    () => {
      mockAuth.mfa.listFactors.mockResolvedValue({ data: null, error: new Error('no session') })
      mockAuth.getSession.mockResolvedValue({ data: { session: null } })
    },
    'sessionExpiredBody',
  ],
] as const)('%s keeps the member out', async (_name, arrange, message) => {
  arrange()
  await enterCode()
  expect(alert.mock.calls).toEqual([[expect.any(String), i18n.t(`auth:mfa.${message}`)]])
  expect(isInside()).toBe(false)
  screen.getByDisplayValue('123456')
})

test('without the authenticator, one can only sign out, and a failure is shown', async () => {
  mockSignOut.mockRejectedValue(new Error('boom'))
  render(<MfaChallenge />)
  await press(i18n.t('auth:mfa.lostAuthenticator'))
  expect(alert.mock.calls).toEqual([
    [i18n.t('common:error.signOutFailed'), i18n.t('common:error.networkRetry')],
  ])
})
