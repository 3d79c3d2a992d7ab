import { onlineManager } from '@tanstack/react-query'
import { act, render, screen } from '@testing-library/react-native'

import { ContestEntriesScreen } from '@/components/contests/ContestEntriesScreen'
import { QueryWrapper, signIn } from '@/dev/testing/phone'
import { contestDetailQuery, parseContestDetail } from '@/lib/contests/contests'
import { contestEntriesQuery, parseEntriesPage } from '@/lib/contests/entries'
import { myVotesQuery, parseMyVotes } from '@/lib/contests/votes'
import { queryClient } from '@/lib/core/queryClient'
import { i18n } from '@/lib/core/texts/i18n'
import type { Member } from '@/supabase/tests/members'

jest.mock('@/lib/core/backend/supabase', () => ({}))
jest.mock('@shopify/flash-list', () => ({
  FlashList: jest.requireActual('react-native').FlatList,
}))
jest.mock('expo-router', () => ({
  useIsFocused: () => true,
  useLocalSearchParams: () => ({ id: 'contest', changeFrom: 'vote' }),
  useNavigation: () => ({}),
  useRouter: () => ({}),
}))

beforeAll(() => {
  onlineManager.setOnline(false)
  signIn({ id: 'me' } as Member)
})
afterAll(() => {
  queryClient.clear()
  onlineManager.setOnline(true)
})

test('a vote that was withdrawn meanwhile is not offered to be moved any more', async () => {
  jest.useFakeTimers()
  const showVotes = (...votes: object[]) =>
    queryClient.setQueryData(
      myVotesQuery('contest').queryKey,
      parseMyVotes({
        phase: 'voting',
        max_votes: 1,
        remaining: 1 - votes.length,
        can_vote: true,
        votes,
      }),
    )
  queryClient.setQueryData(
    contestDetailQuery('contest').queryKey,
    parseContestDetail({ id: 'contest', phase: 'voting' })!,
  )
  const entries = { contestId: 'contest', isGuest: false, shuffledAt: Date.now() }
  queryClient.setQueryData(contestEntriesQuery(entries).queryKey, {
    pages: [parseEntriesPage({ items: [{ entry_id: 'other', post_id: 'post' }] })],
    pageParams: [null],
  })
  showVotes({ vote_id: 'vote', entry_id: 'entry', post_id: 'voted' })
  render(<ContestEntriesScreen />, { wrapper: QueryWrapper })
  expect(screen.getByText(i18n.t('contest:entries.changeTo'))).toBeTruthy()

  await act(async () => void showVotes())
  expect(screen.queryByText(i18n.t('contest:entries.changeTo'))).toBeNull()
  expect(screen.getByText(i18n.t('contest:entries.voteThis'))).toBeTruthy()
})
