/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import { Secret, TOTP } from 'otpauth'
import { Alert } from 'react-native'

import { TwoFactor } from '@/components/account/TwoFactor'
import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { failRequests, QueryWrapper, reconnect, signIn } from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import { newMember } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-router', () => ({ useRouter: () => ({}) }))

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend()
  signIn(await newMember(backend))
}, START_TIMEOUT)
afterAll(async () => {
  queryClient.clear()
  await backend.close()
})

test('two-factor sign-in counts as on when the response to an accepted code got lost', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const press = async (label: string) => {
    const button = await screen.findByText(label)
    await act(async () => fireEvent.press(button))
  }
  render(<TwoFactor />, { wrapper: QueryWrapper })
  await press(i18n.t('auth:twoFactor.off.enable'))
  const copy = i18n.t('auth:twoFactor.enroll.copy')
  const { accessibilityLabel } = (await screen.findByLabelText(new RegExp(`^${copy}, `))).props
  const secret = Secret.fromBase32(accessibilityLabel.replace(`${copy}, `, ''))

  // The auth client logs the lost response.
  jest.spyOn(console, 'error').mockImplementation()
  failRequests(['/verify', 'reply'])
  fireEvent.changeText(screen.getByPlaceholderText('123456'), new TOTP({ secret }).generate())
  await press(i18n.t('auth:twoFactor.enroll.submit'))
  const failed = i18n.t('auth:twoFactor.verifyFailedTitle')
  await waitFor(() => expect(alert).toHaveBeenCalledWith(failed, expect.anything()))
  reconnect()
  await press(i18n.t('common:action.cancel'))
  expect(await screen.findByText(i18n.t('auth:twoFactor.enabled.title'))).toBeTruthy()
})
