/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { act, renderHook, waitFor } from '@testing-library/react-native'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { failRequests, QueryWrapper, reconnect, signIn } from '@/dev/testing/phone'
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
    () => ({ ...useNotifications('general', () => {}), marking: useMarkRead() }),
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
