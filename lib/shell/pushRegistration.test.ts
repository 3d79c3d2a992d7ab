import { act, renderHook } from '@testing-library/react-native'
import { AppState } from 'react-native'

import { beginAs, people, sessionOf } from '@/lib/shell/fixture/members'
import { keepPushRegistered, usePushRegistration } from '@/lib/shell/pushRegistration'

const mockPush = { register: jest.fn(), lose: () => {} }
jest.mock('@/lib/core/session/push', () => ({
  registerPushTokenAsync: (...call: unknown[]) => mockPush.register(...call),
  onPushRegistrationLost: (listener: () => void) => {
    mockPush.lose = listener
    return () => {}
  },
}))
const mockPermission = { granted: true }
jest.mock('expo-notifications', () => ({ getPermissionsAsync: async () => mockPermission }))
jest.mock('@/lib/core/backend/supabase', () => ({}))

const minute = 60_000
let returnToForeground = () => {}
let stop = () => {}
const settle = () => jest.advanceTimersByTimeAsync(0)

async function comeBackAfter(ms: number) {
  jest.setSystemTime(Date.now() + ms)
  returnToForeground()
  await settle()
}

beforeEach(() => {
  jest.useFakeTimers()
  mockPermission.granted = true
  mockPush.register.mockReset().mockResolvedValue(undefined)
  jest.spyOn(AppState, 'addEventListener').mockImplementation((_type, listener) => {
    returnToForeground = () => listener('active')
    return { remove: () => {} } as ReturnType<typeof AppState.addEventListener>
  })
})
afterEach(() => {
  stop()
  jest.useRealTimers()
})

test('after failures, the next tries come with growing delays, up to half an hour', async () => {
  stop = keepPushRegistered('mei')
  await settle()
  expect(mockPush.register.mock.calls).toEqual([['mei', { prompt: true }]])

  const waits = [0.5, 1, 2, 4, 8, 16, 30, 30]
  for (const [index, wait] of waits.entries()) {
    await comeBackAfter(wait * minute - 1)
    expect(mockPush.register).toHaveBeenCalledTimes(index + 1)
    await comeBackAfter(1)
    expect(mockPush.register).toHaveBeenCalledTimes(index + 2)
  }
  expect(mockPush.register).toHaveBeenLastCalledWith('mei', { prompt: false })
})

test('a refused permission is neither asked for again nor counted as a failure', async () => {
  mockPermission.granted = false
  stop = keepPushRegistered('mei')
  await settle()
  await comeBackAfter(1)
  expect(mockPush.register).toHaveBeenCalledTimes(1)
  mockPermission.granted = true
  await comeBackAfter(1)
  expect(mockPush.register).toHaveBeenCalledTimes(2)
})

test('a registered device is not registered again until its registration is lost', async () => {
  mockPush.register.mockResolvedValue('token')
  stop = keepPushRegistered('mei')
  await settle()
  await comeBackAfter(60 * minute)
  expect(mockPush.register).toHaveBeenCalledTimes(1)
  mockPush.lose()
  await settle()
  expect(mockPush.register).toHaveBeenCalledTimes(2)
})

test('a loss during a registration makes it start again', async () => {
  let answer = (_token: string) => {}
  mockPush.register.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  stop = keepPushRegistered('mei')
  mockPush.lose()
  await settle()
  expect(mockPush.register).toHaveBeenCalledTimes(1)
  answer('overtaken')
  await settle()
  expect(mockPush.register).toHaveBeenCalledTimes(2)
})

test('a member who has signed out is not registered again', async () => {
  stop = keepPushRegistered('mei')
  stop()
  mockPush.lose()
  await comeBackAfter(60 * minute)
  expect(mockPush.register).toHaveBeenCalledTimes(1)
})

test('a device is registered again when the same member signs in once more', async () => {
  const signIn = (session_id: string, salt = '') => {
    const claims = Buffer.from(JSON.stringify({ session_id, salt })).toString('base64url')
    beginAs({ ...people.member, session: sessionOf('mei', { access_token: `a.${claims}.b` }) })
  }
  signIn('one')
  renderHook(usePushRegistration)
  await act(async () => signIn('one', 'refreshed'))
  expect(mockPush.register).toHaveBeenCalledTimes(1)
  await act(async () => signIn('two'))
  expect(mockPush.register).toHaveBeenCalledTimes(2)
})
