/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { act, renderHook, waitFor } from '@testing-library/react-native'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { failRequests, QueryWrapper, reconnect, signIn } from '@/dev/testing/phone'
import type { NotificationCategory } from '@/lib/account/notificationRoutes'
import { useMarkRead, useNotifications } from '@/lib/account/notifications'
import { queryClient } from '@/lib/core/queryClient'
import { follow, newMembers, type Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
let mockIsVisible = true
jest.mock('@/lib/core/screens/screenVisibility', () => ({
  useIsScreenVisible: () => mockIsVisible,
}))

let backend: TestBackend
let member: Member, fan: Member
beforeAll(async () => {
  backend = await startBackend()
  ;({ member, fan } = await newMembers(backend, 'member', 'fan'))
  signIn(member)
}, START_TIMEOUT)
afterAll(async () => {
  queryClient.clear()
  await backend.close()
})

test('a failed list loads when the member returns, and shows what is marked as read', async () => {
  await follow(fan, member).throwOnError()
  failRequests(['/notifications', 'request'])
  const { result, rerender } = renderHook(
    () => ({ ...useNotifications('general'), marking: useMarkRead() }),
    { wrapper: QueryWrapper },
  )
  await waitFor(() => expect(result.current.query.isError).toBe(true))
  reconnect()

  for (mockIsVisible of [false, true]) rerender({})
  await waitFor(() => expect(result.current.counts).toEqual({ general: 1, official: 0 }))
  await waitFor(() => expect(result.current.query.data).toHaveLength(1))
  const [notice] = result.current.query.data!
  expect(notice).toMatchObject({ type: 'follow', is_read: false, actor: { username: 'fan' } })

  await act(() => result.current.marking.mutateAsync([notice!.id]))
  expect(result.current.query.data).toMatchObject([{ is_read: true }])
  await waitFor(() => expect(result.current.counts).toEqual({ general: 0, official: 0 }))
})

test('a long list keeps its place when the member returns, and is opened at its top', async () => {
  signIn(fan)
  await backend.sql(`insert into public.notifications (user_id, type, payload, created_at)
    select '${fan.id}', 'like', '{}', now() - n * interval '1 day' from generate_series(1, 310) n`)
  const { result, rerender } = renderHook(
    ({ tab }: { tab: NotificationCategory }) => useNotifications(tab).query,
    { wrapper: QueryWrapper, initialProps: { tab: 'general' } },
  )
  await waitFor(() => expect(result.current.data).toHaveLength(50))
  const newest = result.current.data![0]
  for (let page = 2; page <= 6; page++) await act(() => result.current.fetchNextPage())
  const { data, dataUpdatedAt } = result.current
  expect(data![0]).not.toEqual(newest)

  for (mockIsVisible of [false, true]) rerender({ tab: 'general' })
  await waitFor(() => {
    expect(result.current.dataUpdatedAt).toBeGreaterThan(dataUpdatedAt)
    expect(result.current.isFetching).toBe(false)
  })
  expect(result.current.data![0]).toEqual(data![0])

  for (const tab of ['official', 'general'] as const) rerender({ tab })
  await waitFor(() => expect(result.current.data![0]).toEqual(newest))
})
