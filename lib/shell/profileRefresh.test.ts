import { act, renderHook } from '@testing-library/react-native'
import { AppState } from 'react-native'

import { useSessionStore } from '@/lib/core/session/session'

import { beginAs, people, profileOf } from '@/lib/shell/fixture/members'
import { useProfileRefresh } from '@/lib/shell/profileRefresh'

const mockProfile = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: { rpc: () => ({ single: () => mockProfile() }) },
}))

test('a return to the app refetches the profile, but does not undo a newer change', async () => {
  let returnToForeground = () => {}
  jest.spyOn(AppState, 'addEventListener').mockImplementation((_type, listener) => {
    returnToForeground = () => listener('active')
    return { remove: () => {} } as ReturnType<typeof AppState.addEventListener>
  })
  beginAs(people.newcomer)
  renderHook(useProfileRefresh)
  const profile = () => useSessionStore.getState().profile

  const named = profileOf('mei', { main_categories: [] })
  mockProfile.mockResolvedValueOnce({ data: named, error: null })
  await act(async () => returnToForeground())
  expect(profile()).toBe(named)

  const onboarded = profileOf('mei')
  mockProfile.mockImplementationOnce(async () => {
    useSessionStore.getState().setProfile(onboarded)
    return { data: named, error: null }
  })
  await act(async () => returnToForeground())
  expect(profile()).toBe(onboarded)
})
