import { onlineManager } from '@tanstack/react-query'
import { act, render, renderHook, screen } from '@testing-library/react-native'

import { BadgesScreen } from '@/components/profile/BadgesScreen'
import { Leaderboard } from '@/components/profile/Leaderboard'
import { MemberPicker } from '@/components/profile/MemberPicker'
import { SubscriptionsModal } from '@/components/profile/SubscriptionsModal'
import { TitleEquipSection } from '@/components/profile/TitleEquipSection'
import { QueryWrapper, signIn } from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import { postLists } from '@/lib/post/postCache'
import { useShelfToggle } from '@/lib/post/shelves'
import { useMemberProfile } from '@/lib/profile/memberProfile'
import type { Member } from '@/supabase/tests/members'

jest.mock('expo-router', () => ({ useRouter: () => ({}), useLocalSearchParams: () => ({}) }))

beforeAll(() => {
  onlineManager.setOnline(false)
  signIn({ id: 'me' } as Member)
})
afterAll(() => {
  queryClient.clear()
  onlineManager.setOnline(true)
})

test.each([
  ['badges', () => <BadgesScreen />],
  ['titles', () => <TitleEquipSection uid="me" />],
  ['the ranking', () => <Leaderboard />],
  ['followed members', () => <MemberPicker selected={new Set()} onToggle={jest.fn()} />],
  ['subscriptions', () => <SubscriptionsModal open onClose={jest.fn()} />],
])('offline, loading %s can be retried', (_, content) => {
  render(content(), { wrapper: QueryWrapper })
  expect(screen.getByText(i18n.t('common:action.retry'))).toBeTruthy()
})

test('offline, members are not told that they have no rank', () => {
  render(<Leaderboard />, { wrapper: QueryWrapper })
  expect(screen.queryByText(i18n.t('leaderboard:myRank.none'))).toBeNull()
})

test('offline, members still see their own profile', () => {
  const { result } = renderHook(() => useMemberProfile('me'), { wrapper: QueryWrapper })
  expect(result.current.data?.id).toBe('me')
})

test('offline, a shelf shows no post that could not be put on it', async () => {
  const entries = postLists.onShelf('me', 'shelf')
  queryClient.setQueryData(entries, [])
  const { result } = renderHook(() => useShelfToggle('me'), { wrapper: QueryWrapper })
  const post = { id: 'post', caption: null, thumb: null, isNsfw: false }
  await act(() =>
    result.current.mutateAsync({ shelfId: 'shelf', post, isOn: true }).catch(() => {}),
  )
  expect(queryClient.getQueryData(entries)).toEqual([])
})
