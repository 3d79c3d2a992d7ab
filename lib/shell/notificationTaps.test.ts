import { act, renderHook } from '@testing-library/react-native'
import { AppState } from 'react-native'

import { queryClient } from '@/lib/core/queryClient'
import { setActiveConversation } from '@/lib/shell/activeConversation'
import { beginAs, people } from '@/lib/shell/fixture/members'
import { showForegroundNotifications } from '@/lib/shell/foregroundNotifications'
import { useNotificationTaps } from '@/lib/shell/notificationTaps'

const mockPush = jest.fn()
jest.mock('expo-router', () => ({ useRouter: () => ({ push: mockPush }) }))

const mockPhone = {
  started: null as unknown,
  tap: (_response: unknown) => {},
  handler: { handleNotification: async (_notification: unknown): Promise<unknown> => null },
  shown: [] as unknown[],
  dismiss: jest.fn(),
}
jest.mock('expo-notifications', () => ({
  getLastNotificationResponse: () => mockPhone.started,
  clearLastNotificationResponse: () => (mockPhone.started = null),
  addNotificationResponseReceivedListener: (listener: typeof mockPhone.tap) => {
    mockPhone.tap = listener
    return { remove: () => {} }
  },
  getPresentedNotificationsAsync: async () => mockPhone.shown,
  dismissNotificationAsync: async (identifier: string) => mockPhone.dismiss(identifier),
  setNotificationHandler: (handler: typeof mockPhone.handler) => (mockPhone.handler = handler),
}))

let count = 0
const notification = (data: object | null, identifier = `n${++count}`) => ({
  request: { identifier, content: { data } },
})
const tapOn = (data: object | null) => ({ notification: notification(data) })

beforeEach(() => {
  jest.clearAllMocks()
  mockPhone.started = null
  beginAs(people.member)
})

test('a tap that started the app is handled once, as soon as the member is signed in', () => {
  mockPhone.started = tapOn({ type: 'comment', post_id: 'p' })
  beginAs(people.visitor)
  const start = renderHook(() => useNotificationTaps())
  expect(mockPush).not.toHaveBeenCalled()
  act(() => beginAs(people.member))
  act(() => beginAs(people.newcomer))
  act(() => beginAs(people.member))
  // The hook can mount again while the app keeps running.
  start.unmount()
  renderHook(() => useNotificationTaps())
  expect(mockPush.mock.calls).toEqual([[{ pathname: '/post/[id]', params: { id: 'p' } }]])
})

test.each([
  [{ type: 'like' }, { pathname: '/notifications' }],
  [{ type: 'system' }, { pathname: '/notifications', params: { tab: 'official' } }],
  [
    { type: 'chat', conversation_id: 'c' },
    { pathname: '/messages/[id]', params: { id: 'c' } },
  ],
  [{ type: 'chat' }, undefined],
  [{ post_id: 'p' }, undefined],
  [null, undefined],
])('a tap on %j', (data, route) => {
  renderHook(() => useNotificationTaps())
  act(() => mockPhone.tap(tapOn(data)))
  expect(mockPush.mock.lastCall?.[0]).toEqual(route)
})

test('only the data behind a tapped notification is marked as stale', () => {
  const held = [['deal', 'd'], ['deal-reviews', 'd', 'page'], ['deal', 'other'], ['feed']]
  for (const queryKey of held) queryClient.setQueryData(queryKey, 'held')
  renderHook(() => useNotificationTaps())
  act(() => mockPhone.tap(tapOn({ type: 'deal', deal_id: 'd' })))
  const outdated = held.map((queryKey) => queryClient.getQueryState(queryKey)!.isInvalidated)
  expect(outdated).toEqual([true, true, false, false])
  queryClient.clear()
})

test('opening a chat removes its other notifications', async () => {
  mockPhone.shown = [
    notification({ type: 'chat', conversation_id: 'c' }, 'this chat'),
    notification({ type: 'chat', conversation_id: 'd' }, 'another chat'),
    notification({ type: 'message', conversation_id: 'c' }, 'no chat'),
    notification(null, 'empty'),
  ]
  renderHook(() => useNotificationTaps())
  await act(async () => mockPhone.tap(tapOn({ type: 'chat', conversation_id: 'c' })))
  expect(mockPhone.dismiss.mock.calls).toEqual([['this chat']])
})

test('the chat on the screen is not opened once more', () => {
  renderHook(() => useNotificationTaps())
  const tapMessage = () => act(() => mockPhone.tap(tapOn({ type: 'chat', conversation_id: 'c' })))
  const leave = setActiveConversation('c')
  tapMessage()
  expect(mockPush).not.toHaveBeenCalled()
  leave()
  tapMessage()
  expect(mockPush).toHaveBeenCalledTimes(1)
})

test('messages of the chat on the screen stay silent', async () => {
  showForegroundNotifications()
  const showsBanner = async (data: object) =>
    ((await mockPhone.handler.handleNotification(notification(data))) as Record<string, boolean>)
      .shouldShowBanner
  setActiveConversation('c')
  expect(await showsBanner({ type: 'chat', conversation_id: 'c' })).toBe(false)
  expect(await showsBanner({ type: 'chat', conversation_id: 'd' })).toBe(true)
  expect(await showsBanner({ type: 'message', conversation_id: 'c' })).toBe(true)
  AppState.currentState = 'background'
  expect(await showsBanner({ type: 'chat', conversation_id: 'c' })).toBe(true)
  AppState.currentState = 'active'
  setActiveConversation(null)
  expect(await showsBanner({ type: 'chat' })).toBe(true)
})
