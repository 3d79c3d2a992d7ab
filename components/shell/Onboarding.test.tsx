import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { Alert } from 'react-native'

import { Onboarding } from '@/components/shell/Onboarding'
import { TOS_VERSION } from '@/lib/core/addresses'
import { useSessionStore } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { beginAs, people, profileOf } from '@/lib/shell/fixture/members'
import { operationOf } from '@/lib/shell/fixture/operation'

jest.mock('expo-router', () => ({ useRouter: () => ({ replace: () => {} }) }))
const mockSignOut = jest.fn(async () => {})
jest.mock('@/lib/core/session/signOut', () => ({
  signOutAndUnregisterPushToken: () => mockSignOut(),
}))
let mockWork: ReturnType<typeof operationOf>
jest.mock('@/lib/core/session/authOperation', () => ({
  useAuthOperation: () => () => mockWork.operation,
}))
const mockNames = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => {
  const query = { select: () => query, eq: () => query, neq: () => query, limit: () => mockNames() }
  return { supabase: { from: () => query } }
})

const COMPLETE = 'complete_onboarding_with_consent'
const free = { data: [], error: null }
const alert = jest.spyOn(Alert, 'alert').mockImplementation()

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
  mockNames.mockResolvedValue(free)
  mockWork = operationOf('mei')
  mockWork.answers.get_my_profile = { data: profileOf('mei') }
  beginAs(people.newcomer)
})
afterEach(() => jest.useRealTimers())

const t = i18n.getFixedT(i18n.language, 'auth')
const finishButton = () => screen.getByRole('button', { name: t('onboarding.finish') })
const finish = () => act(async () => fireEvent.press(finishButton()))

async function typeName(name: string) {
  fireEvent.changeText(screen.getByPlaceholderText('figure_lover'), name)
  await act(() => jest.advanceTimersByTimeAsync(400))
}

async function fillIn() {
  render(<Onboarding />)
  await typeName('Mei_1')
  fireEvent.press(screen.getByRole('button', { name: 'figma' }))
  fireEvent.changeText(screen.getByLabelText(t('onboarding.birthYearLabel')), '1998')
  expect(finishButton()).toBeDisabled()
  fireEvent.press(screen.getByRole('checkbox', { name: t('onboarding.minimal.consentLabel') }))
}

test('the answers are saved, and the member is let in', async () => {
  await fillIn()
  screen.getByText(t('onboarding.username.available'))
  await finish()
  expect(mockWork.calls[0]).toEqual([
    COMPLETE,
    {
      p_username: 'mei_1',
      p_display_name: 'mei_1',
      p_main_categories: ['figma'],
      p_city: null,
      p_birth_year: 1998,
      p_tos_version: TOS_VERSION,
      p_social_promotion: false,
      p_adult_confirmed: false,
    },
  ])
  expect(useSessionStore.getState().profile).toEqual(profileOf('mei'))
  expect(alert).not.toHaveBeenCalled()
})

test('a username that somebody else has just taken must be changed', async () => {
  mockWork.answers[COMPLETE] = { error: { code: '23505', message: 'duplicate key' } }
  await fillIn()
  await finish()
  expect(alert).toHaveBeenCalledWith(t('onboarding.usernameTakenTitle'), expect.any(String))
  screen.getByText(t('onboarding.username.taken'))
  expect(finishButton()).toBeDisabled()
  await typeName('mei_2')
  expect(finishButton()).toBeEnabled()
})

test('a member whose account was deleted on another device is told so and signed out', async () => {
  const message = 'insert on table "profiles" violates foreign key constraint "profiles_id_fkey"'
  mockWork.answers[COMPLETE] = { error: { code: '23503', message } }
  await fillIn()
  await finish()
  expect(alert).toHaveBeenCalledWith(i18n.t('settings:danger.deletedTitle'))
  expect(mockSignOut).toHaveBeenCalledTimes(1)
})

test.each([
  [
    'a value that the backend refuses',
    COMPLETE,
    { error: { code: '22023', message: 'ONBOARDING_INVALID_CITY' } },
  ],
  ['a profile that fails to load', 'get_my_profile', { error: { message: 'timeout' } }],
  ['the profile of somebody else', 'get_my_profile', { data: profileOf('ken') }],
])('%s is reported and can be retried', async (_name, call, answer) => {
  mockWork.answers[call] = answer
  await fillIn()
  await finish()
  expect(alert).toHaveBeenCalledTimes(1)
  expect(useSessionStore.getState().profile).toBeNull()
  expect(finishButton()).toBeEnabled()
})

test('a member who has signed out in the meantime sees no error', async () => {
  mockWork.answers[COMPLETE] = { error: { message: 'Auth operation expired' } }
  await fillIn()
  mockWork.state.isCurrent = false
  await finish()
  expect(alert).not.toHaveBeenCalled()
  expect(useSessionStore.getState().profile).toBeNull()
})

test('a username is checked when typing pauses, and may be sent if the check fails', async () => {
  await fillIn()
  mockNames.mockClear()
  await typeName('not-a-name')
  screen.getByText(t('onboarding.username.invalid'))
  expect(mockNames).not.toHaveBeenCalled()

  mockNames.mockResolvedValue({ data: null, error: { message: 'offline' } })
  await typeName('mei_3')
  screen.getByText(t('onboarding.username.error'))
  expect(finishButton()).toBeEnabled()
})
