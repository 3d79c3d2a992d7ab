import { contestErrorMessage } from '@/lib/contests/calls'
import {
  parseContest,
  parseHistoryPage,
  type ContestHistoryItemRecord,
} from '@/lib/contests/contests'
import { appealOpen, contestAppealMailto, parseNotice } from '@/lib/contests/notices'
import {
  activeContests,
  contestNote,
  contestPeriod,
  contestWhen,
  scheduleBlocks,
  seasonsOf,
  votingLength,
} from '@/lib/contests/phases'
import { parseContestResults, rankResults } from '@/lib/contests/results'
import { parseMyVotes } from '@/lib/contests/votes'
import { i18n } from '@/lib/core/texts/i18n'

const contest = (fields: object = {}) => parseContest({ id: 'c', ...fields })!
const at = (year: number, month: number, day: number, hour = 12) =>
  new Date(year, month - 1, day, hour).toISOString()

test('unknown or invalid parts of a response are replaced by defaults', () => {
  expect(parseContest({ id: '' })).toBeNull()
  expect(
    contest({
      phase: 'someday',
      max_votes_per_user: '3',
      cover_path: '  ',
      award_tiers: [{ rank_from: 1 }, { rank_from: 2, rank_to: 3 }],
      content: { en: { name: 'Spring' }, ja: 'no', 'zh-Hant': { name: '春', theme: 7 } },
    }),
  ).toMatchObject({
    phase: 'upcoming',
    max_votes_per_user: 1,
    cover_path: null,
    award_tiers: [{ rank_from: 2, rank_to: 3 }],
    content: { name: { en: 'Spring', 'zh-Hant': '春' }, theme: {} },
  })
})

test.each([
  [at(2025, 12, 20), at(2026, 1, 10), '2025.12.20 — 2026.01.10'],
  [at(2025, 3, 1), at(2025, 4, 15), '2025.03.01 — 04.15'],
  [at(2025, 3, 1), null, '2025.03.01'],
  [null, at(2025, 4, 15), ''],
])('the period of a contest from %s to %s', (submission_start_at, published_at, period) => {
  expect(contestPeriod(contest({ submission_start_at, published_at }))).toBe(period)
})

test('the schedule shows the known dates and the next one', () => {
  const review = contest({
    phase: 'review',
    submission_end_at: at(2025, 3, 5),
    voting_planned_start_at: at(2025, 3, 7),
  })
  expect(contestWhen(review)).toEqual({ key: 'votingStart', at: at(2025, 3, 7) })
  expect(scheduleBlocks(review)).toEqual([
    { key: 'submission', text: '03.05' },
    { key: 'voting', text: '03.07' },
  ])
  expect(contestNote(contest({ phase: 'upcoming' })).key).toBe('upcomingNoDate')
})

test('the hub shows contests open for entries first, then those open for votes', () => {
  const phases = ['upcoming', 'voting', 'submission', 'published', 'draft'] as const
  const order = activeContests(phases.map((phase) => ({ phase })))
  expect(order.map(({ phase }) => phase)).toEqual(['submission', 'voting', 'upcoming'])
})

test.each([
  [null, null],
  [1799, null],
  [1800, { days: 0, hours: 1 }],
  [86_400, { days: 1, hours: 0 }],
  [129_600, { days: 1, hours: 12 }],
])('voting for %s seconds', (seconds, length) => expect(votingLength(seconds)).toEqual(length))

test('past contests are grouped by the season in which they ended', () => {
  const ended = [at(2025, 4, 1), at(2025, 3, 2), at(2024, 12, 24), at(2024, 1, 2)]
  const { items, next } = parseHistoryPage({
    items: ended.map((published_at, id) => ({ id: `c${id}`, published_at })),
    next: { before_at: at(2024, 1, 2) },
  })
  expect(seasonsOf(items as ContestHistoryItemRecord[]).map(({ key }) => key)).toEqual([
    '2025-spring',
    '2024-winter',
  ])
  expect(next).toBeNull()
})

test('results are sorted by rank, with ties marked and entries without votes last', () => {
  const shown = { available: true, post_id: 'p' }
  const results = parseContestResults({
    id: 'c',
    result: {
      version: 2,
      disqualified: [
        { category: 'cheating', count: 1 },
        { category: 'spam', count: 2 },
        { category: 'off_theme', count: 3 },
        { category: 'cheating', count: 4 },
        { category: 'plagiarism', count: '9' },
      ],
      rows: [
        7,
        { rank: 2, entry_id: 'b', ...shown },
        { rank: 1, unavailable_reason: 'removed' },
        { rank: 2, entry_id: 'c', ...shown },
        { rank: null, entry_id: 'd', ...shown },
        { rank: 4, entry_id: 'e', available: true },
      ],
    },
  })!
  expect(results.corrected).toBe(true)
  expect(results.disqualified).toEqual([
    { category: 'off_theme', count: 3 },
    { category: 'cheating', count: 5 },
    { category: 'other', count: 2 },
  ])
  const { ranked, unranked } = rankResults(results.rows)
  expect(ranked.map(({ key, tied }) => [key, tied])).toEqual([
    ['row-2', false],
    ['b', true],
    ['c', true],
    ['row-5', false],
  ])
  expect(unranked.map(({ key }) => key)).toEqual(['d'])
  expect(parseContestResults({ id: 'c' })).toBeNull()
})

test('votes for an entry that is gone can still be withdrawn', () => {
  const card = { entry_id: 'e', post_id: 'p' }
  const { votes } = parseMyVotes({
    votes: [{ vote_id: '1', ...card }, { vote_id: '2', unavailable: true, ...card }, card],
  })
  expect(votes.map(({ vote_id, entry }) => [vote_id, !!entry])).toEqual([
    ['1', true],
    ['2', false],
  ])
})

test('an appeal names its case, and is possible until its deadline', () => {
  const deadline = at(2025, 3, 5)
  expect(appealOpen(deadline, Date.parse(deadline) - 1)).toBe(true)
  expect(appealOpen(deadline, Date.parse(deadline))).toBe(false)
  expect(appealOpen('soon', 0)).toBe(true)
  expect(contestAppealMailto('a@b.example', 'C 1')).toBe(
    'mailto:a@b.example?subject=%5BContest%20appeal%5D%20C%201',
  )
  expect(parseNotice({ notice_id: 'n', appeal_channels: [], category: 'rude' })).toMatchObject({
    appeal_email: null,
    category: null,
  })
})

test("a known refusal by the backend is shown in the reader's language", async () => {
  await i18n.changeLanguage('en')
  const hint = 'CONTEST_ENTRY_SHOWCASE'
  expect(contestErrorMessage({ message: 'x', hint }, 'Later')).toMatch(/showcase/i)
  expect(contestErrorMessage({ message: 'odd' }, 'Later')).toBe('Later')
})
