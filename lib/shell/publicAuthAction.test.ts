import { renderHook } from '@testing-library/react-native'

import { beginAs, people } from '@/lib/shell/fixture/members'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'
import { usePublicAuthDialogStore } from '@/lib/shell/publicAuthDialog'
import { clearReturnTo, peekReturnTo } from '@/lib/shell/returnPath'

const mockPush = jest.fn()
jest.mock('expo-router', () => ({ useRouter: () => ({ push: mockPush }) }))

const like = jest.fn()
const dialog = () => usePublicAuthDialogStore.getState()

function press(person: keyof typeof people, action: (() => void) | undefined = like) {
  beginAs(people[person])
  const { result } = renderHook(() => usePublicAuthAction())
  result.current('/post/1', action, 'like')
  return {
    opened: mockPush.mock.lastCall?.[0],
    remembered: peekReturnTo(),
    ran: like.mock.calls.length,
  }
}

beforeAll(() => jest.useFakeTimers())
afterAll(() => jest.useRealTimers())
beforeEach(() => {
  // Otherwise, the press would be ignored as a double tap.
  jest.advanceTimersByTime(1000)
  jest.clearAllMocks()
  dialog().close()
  clearReturnTo()
})

test.each([
  ['member', { ran: 1, opened: undefined, remembered: null }],
  ['stillUnknown', { ran: 0, opened: undefined, remembered: null }],
  ['newcomer', { ran: 0, opened: '/(auth)/onboarding', remembered: '/post/1' }],
  ['memberWithOldTerms', { ran: 0, opened: '/(auth)/reconsent', remembered: '/post/1' }],
  ['memberWithoutSecondFactor', { ran: 0, opened: '/(auth)/mfa-challenge', remembered: '/post/1' }],
] as const)('a like by a %s', (person, outcome) => {
  expect(press(person)).toEqual(outcome)
  expect(dialog().intent).toBeNull()
})

test('without an action, a member goes to the target, only once for a double tap', () => {
  beginAs(people.member)
  const { result } = renderHook(() => usePublicAuthAction())
  result.current('/market')
  result.current('/market')
  expect(mockPush.mock.calls).toEqual([['/market']])
})

test('a visitor is asked to sign in, and the target is forgotten if they decline', () => {
  expect(press('visitor')).toEqual({ ran: 0, opened: undefined, remembered: '/post/1' })
  expect(dialog().intent).toEqual({ target: '/post/1', kind: 'like' })

  dialog().open('/post/2')
  dialog().close()
  expect(peekReturnTo()).toBeNull()

  dialog().open('/post/3')
  dialog().handoff()
  dialog().close()
  expect(peekReturnTo()).toBe('/post/3')

  dialog().open('/(tabs)')
  expect(dialog().intent).toEqual({ target: '/(tabs)', kind: 'general' })
})
