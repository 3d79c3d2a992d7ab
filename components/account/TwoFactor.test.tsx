/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Secret, TOTP } from 'otpauth'
import { Alert } from 'react-native'
import { Path } from 'react-native-svg'
import { toQR } from 'toqr'

import { TwoFactor } from '@/components/account/TwoFactor'
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { failRequests, QueryWrapper, reconnect, signIn } from '@/dev/testing/phone'
import { clearStaleTotpFactors } from '@/lib/account/authenticator'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import { newMember, type Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-router', () => ({ useRouter: () => ({}) }))

let backend: TestBackend
let member: Member
beforeAll(async () => {
  backend = await startBackend()
  member = await newMember(backend)
  signIn(member)
}, START_TIMEOUT)
beforeEach(() => jest.clearAllMocks())
afterAll(async () => {
  queryClient.clear()
  await backend.close()
})

async function press(label: string) {
  const button = await screen.findByText(label)
  await act(async () => fireEvent.press(button))
}

async function shownSecret(): Promise<Secret> {
  const copy = i18n.t('auth:twoFactor.enroll.copy')
  const { accessibilityLabel } = (await screen.findByLabelText(new RegExp(`^${copy}, `))).props
  return Secret.fromBase32(accessibilityLabel.replace(`${copy}, `, ''))
}

/** Starts the set-up and returns the secret that the page shows. */
async function startSetup(): Promise<Secret> {
  render(<TwoFactor />, { wrapper: QueryWrapper })
  await press(i18n.t('auth:twoFactor.off.enable'))
  return shownSecret()
}

async function enterCode(secret: Secret) {
  fireEvent.changeText(screen.getByPlaceholderText('123456'), new TOTP({ secret }).generate())
  await press(i18n.t('auth:twoFactor.enroll.submit'))
}

test('authenticator apps that scan the QR code list the account under the name of the app', async () => {
  const secret = await startSetup()
  const modules = toQR(new TOTP({ issuer: '雲櫃手記', label: member.email, secret }).toString())
  const size = Math.sqrt(modules.length)
  const drawn = modules.map(() => 0)
  for (const [, x, y] of screen.UNSAFE_getByType(Path).props.d.matchAll(/M(\d+) (\d+)/g)) {
    // Squares of 3 units, inside a margin of 4 squares.
    drawn[(y / 3 - 4) * size + x / 3 - 4] = 1
  }
  expect(drawn).toEqual(modules)
})

test('a set-up that took too long goes on with a new secret', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const secret = await startSetup()
  await clearStaleTotpFactors(member.client.auth.mfa)
  await enterCode(secret)
  const said = [i18n.t('auth:twoFactor.verifyFailedTitle'), i18n.t('auth:twoFactor.enroll.expired')]
  await waitFor(() => expect(alert.mock.calls).toEqual([said]))
  await waitFor(async () => expect((await shownSecret()).base32).not.toBe(secret.base32))
  expect(screen.getByPlaceholderText('123456').props.value).toBe('')
})

test('an expired secret disappears, even if there is no new one yet', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const secret = await startSetup()
  await clearStaleTotpFactors(member.client.auth.mfa)
  // The next set-up can't begin, which the auth client logs.
  jest.spyOn(console, 'error').mockImplementation()
  failRequests(['/user', 'request'])
  await enterCode(secret)
  const failed = i18n.t('auth:twoFactor.enroll.failedTitle')
  await waitFor(() => expect(alert).toHaveBeenCalledWith(failed, expect.anything()))
  reconnect()
  expect(screen.queryByText(secret.base32)).toBeNull()
})

test('a set-up that was cancelled stays so, even if its secret turns out to have expired', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const secret = await startSetup()
  let answer = (_reply: unknown) => {}
  const reply = new Promise((resolve) => (answer = resolve))
  const { mfa } = member.client.auth
  jest.spyOn(mfa, 'challengeAndVerify').mockReturnValueOnce(reply as never)
  await enterCode(secret)
  await press(i18n.t('common:action.cancel'))
  await act(async () => answer({ error: { code: 'mfa_factor_not_found' } }))
  expect(alert).not.toHaveBeenCalled()
  expect(screen.getByText(i18n.t('auth:twoFactor.off.enable'))).toBeTruthy()
})

test('two-factor sign-in counts as on when the response to an accepted code got lost', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const secret = await startSetup()

  // The auth client logs the lost response.
  jest.spyOn(console, 'error').mockImplementation()
  failRequests(['/verify', 'reply'])
  await enterCode(secret)
  const failed = i18n.t('auth:twoFactor.verifyFailedTitle')
  await waitFor(() => expect(alert).toHaveBeenCalledWith(failed, expect.anything()))
  reconnect()
  await press(i18n.t('common:action.cancel'))
  expect(await screen.findByText(i18n.t('auth:twoFactor.enabled.title'))).toBeTruthy()
})
