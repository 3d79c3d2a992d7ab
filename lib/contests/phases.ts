import type { ContestHistoryItemRecord, ContestRecord } from '@/lib/contests/contests'
import { stamp } from '@/lib/core/clock'

/** All phases in order. The backend moves a contest to the next one, or aborts it. */
export const CONTEST_PHASES = [
  'draft',
  'upcoming',
  'submission',
  'review',
  'voting',
  'post_vote_review',
  'published',
  'aborted',
] as const
export type ContestPhase = (typeof CONTEST_PHASES)[number]

export const parsePhase = (value: unknown): ContestPhase =>
  CONTEST_PHASES.find((phase) => phase === value) ?? 'upcoming'

export const canSubmitIn = (phase: ContestPhase) => phase === 'submission'
export const canVoteIn = (phase: ContestPhase) => phase === 'voting'
export const canWithdrawIn = (phase: ContestPhase) =>
  ['submission', 'review', 'voting', 'post_vote_review'].includes(phase)
export const isHistoryPhase = (phase: ContestPhase) => phase === 'published' || phase === 'aborted'

type Schedule = Pick<
  ContestRecord,
  | 'phase'
  | 'submission_start_at'
  | 'submission_end_at'
  | 'voting_start_at'
  | 'voting_planned_start_at'
  | 'voting_end_at'
  | 'expected_publish_at'
  | 'published_at'
>

const votingStart = (contest: Schedule) =>
  contest.voting_start_at ?? contest.voting_planned_start_at

const yearOf = (at: string) => new Date(at).getFullYear()

/** The dates from the start of submissions to the results, or else to the latest known date. */
export function contestPeriod(contest: Schedule): string {
  const start = contest.submission_start_at
  const from = stamp(start, 'YYYY.MM.DD')
  if (!start || !from) return ''
  const { published_at, expected_publish_at, voting_end_at, submission_end_at } = contest
  const end = [published_at, expected_publish_at, voting_end_at, submission_end_at].find(
    (at) => at && stamp(at, 'MM.DD'),
  )
  if (!end) return from
  return `${from} — ${stamp(end, yearOf(start) === yearOf(end) ? 'MM.DD' : 'YYYY.MM.DD')}`
}

/** The next date of a contest, or that of its published results, with the key of its label. */
export function contestWhen(contest: Schedule) {
  const moments = {
    submission: ['submissionEnd', contest.submission_end_at],
    voting: ['votingEnd', contest.voting_end_at],
    review: ['votingStart', votingStart(contest)],
    post_vote_review: ['expectedPublish', contest.expected_publish_at],
    upcoming: ['submissionStart', contest.submission_start_at],
    published: ['published', contest.published_at],
    aborted: null,
    draft: null,
  } as const
  const moment = moments[contest.phase]
  return moment?.[1] && stamp(moment[1], 'MM.DD') ? { key: moment[0], at: moment[1] } : null
}

/** The note in a contest's row: text key and values. The large card shows `contestWhen` instead. */
export function contestNote(contest: Schedule & Pick<ContestRecord, 'max_votes_per_user'>) {
  const time = (at: string | null) => stamp(at, 'MM.DD HH:mm')
  const note = (key: NoteKey, at = '', count = 0) => ({ key, at, count })
  switch (contest.phase) {
    case 'submission':
      return note('submission', time(contest.submission_end_at))
    case 'voting':
      return note('voting', time(contest.voting_end_at), contest.max_votes_per_user)
    case 'post_vote_review':
      return note('postVote')
    case 'upcoming':
      return contest.submission_start_at
        ? note('upcoming', time(contest.submission_start_at))
        : note('upcomingNoDate')
    default:
      return note(contest.phase)
  }
}
type NoteKey =
  | 'submission'
  | 'voting'
  | 'review'
  | 'postVote'
  | 'upcoming'
  | 'upcomingNoDate'
  | 'published'
  | 'aborted'
  | 'draft'

/** The main action that a contest offers in a phase. */
export const contestCta = (phase: ContestPhase) =>
  phase === 'submission'
    ? 'enter'
    : phase === 'voting'
      ? 'vote'
      : phase === 'published'
        ? 'results'
        : 'view'

const HUB_ORDER: readonly ContestPhase[] = [
  'submission',
  'voting',
  'review',
  'post_vote_review',
  'upcoming',
]

/** The current contests: those open for entries first, then those open for votes. */
export const activeContests = <Contest extends { phase: ContestPhase }>(
  contests: readonly Contest[],
): Contest[] => HUB_ORDER.flatMap((phase) => contests.filter((contest) => contest.phase === phase))

const SEASONS = ['winter', 'spring', 'summer', 'autumn'] as const

export interface Season {
  key: string
  year: number
  season: (typeof SEASONS)[number]
}

const historyEndedAt = (item: ContestHistoryItemRecord) =>
  (item.status === 'published' ? item.published_at : item.aborted_at) ?? item.ended_at

/** The season in which a contest ended. December belongs to the winter of the same year. */
export function seasonOf(item: ContestHistoryItemRecord): Season | null {
  const at = historyEndedAt(item)
  if (!at || !stamp(at, 'MM.DD')) return null
  const date = new Date(at)
  const season = SEASONS[Math.floor(((date.getMonth() + 1) % 12) / 3)]!
  const year = date.getFullYear()
  return { key: `${year}-${season}`, year, season }
}

/** The seasons of past contests, in the order of the list. */
export function seasonsOf(items: readonly ContestHistoryItemRecord[]): Season[] {
  const seasons = new Map<string, Season>()
  for (const item of items) {
    const season = seasonOf(item)
    if (season && !seasons.has(season.key)) seasons.set(season.key, season)
  }
  return [...seasons.values()]
}

const range = (from: string | null, to: string | null) =>
  [from, to]
    .map((at) => stamp(at, 'MM.DD'))
    .filter(Boolean)
    .join(' — ')

/** The dates of a contest, with the keys of their labels in the schedule. */
export const scheduleBlocks = (contest: Schedule) =>
  [
    {
      key: 'submission',
      text: range(contest.submission_start_at, contest.submission_end_at),
    } as const,
    { key: 'voting', text: range(votingStart(contest), contest.voting_end_at) } as const,
    {
      key: 'publish',
      text: stamp(contest.published_at ?? contest.expected_publish_at, 'MM.DD'),
    } as const,
  ].filter((block) => block.text)

/** The planned length of the voting phase in days and hours; null if it rounds to 0 hours. */
export function votingLength(seconds: number | null): { days: number; hours: number } | null {
  const hours = Math.round((seconds ?? 0) / 3600)
  return hours < 1 ? null : { days: Math.floor(hours / 24), hours: hours % 24 }
}
