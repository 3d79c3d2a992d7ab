import { queryOptions } from '@tanstack/react-query'

import { callContest } from '@/lib/contests/calls'
import {
  fieldsOf,
  idOf,
  listOf,
  numberOrNull,
  parseI18nText,
  textOf,
  textOrNull,
} from '@/lib/contests/reply'
import { dqCategoryKey, type DqCategory } from '@/lib/contests/results'
import type { I18nTextRecord } from '@/lib/contests/texts'

const STATUSES = ['open', 'decided', 'finalized', 'moot'] as const
const DECISIONS = ['upheld', 'overturned', 'no_action'] as const
const IMPACTS = ['votes_struck', 'entry_disqualified', 'honor_correction'] as const
const APPEAL_STATES = ['open', 'decided', 'rejected'] as const
const APPEAL_OUTCOMES = ['granted', 'denied'] as const

/** Returns the value if the app knows it, else null. */
const known = <Word extends string>(words: readonly Word[], value: unknown): Word | null =>
  words.find((word) => word === value) ?? null

interface ContestAppealRecord {
  id: string
  state: (typeof APPEAL_STATES)[number] | null
  outcome: (typeof APPEAL_OUTCOMES)[number] | null
  received_at: string | null
  decision_due_at: string | null
}

/** What the moderators decided about a member in a contest. */
export interface ContestNoticeRecord {
  contest_name: I18nTextRecord
  case_code: string
  case_status: (typeof STATUSES)[number] | null
  decision: (typeof DECISIONS)[number] | null
  category: DqCategory | null
  reason: string
  impact: (typeof IMPACTS)[number] | null
  struck_votes: number | null
  appeal_deadline_at: string | null
  appeal_email: string | null
  appeals: ContestAppealRecord[]
}

export function parseNotice(value: unknown): ContestNoticeRecord | null {
  const reply = fieldsOf(value)
  if (!reply || !idOf(reply.notice_id)) return null
  const category = dqCategoryKey(reply.category)
  return {
    contest_name: parseI18nText(reply.contest_name),
    case_code: textOf(reply.case_code),
    case_status: known(STATUSES, reply.case_status),
    decision: known(DECISIONS, reply.decision),
    category: category === reply.category ? category : null,
    reason: textOf(reply.reason).trim(),
    impact: known(IMPACTS, reply.impact),
    struck_votes: numberOrNull(reply.struck_votes),
    appeal_deadline_at: textOrNull(reply.appeal_deadline_at),
    appeal_email: idOf(fieldsOf(reply.appeal_channels)?.email),
    appeals: listOf(reply.appeals, (appeal) => {
      const id = idOf(appeal.id)
      return id
        ? {
            id,
            state: known(APPEAL_STATES, appeal.state),
            outcome: known(APPEAL_OUTCOMES, appeal.outcome),
            received_at: textOrNull(appeal.received_at),
            decision_due_at: textOrNull(appeal.decision_due_at),
          }
        : null
    }),
  }
}

/** Not cached, since decisions can change. */
export const contestNoticeQuery = (id: string) =>
  queryOptions({
    queryKey: ['contest-notice', id],
    queryFn: async () => {
      const notice = parseNotice(await callContest('contest_open_notice', { p_notice: id }))
      if (!notice) throw new Error('contest_open_notice: unexpected shape')
      return notice
    },
    staleTime: 0,
    gcTime: 0,
  })

/** Whether a sanction is in force, so that the member may appeal. */
export const isSanctionActive = ({ decision }: Pick<ContestNoticeRecord, 'decision'>) =>
  decision !== 'overturned' && decision !== 'no_action'

/** Whether an appeal is still possible. Without a valid deadline, it always is. */
export function appealOpen(deadline: string | null, now: number): boolean {
  const end = Date.parse(deadline ?? '')
  return Number.isNaN(end) || now < end
}

export const contestAppealMailto = (address: string, caseCode: string): string =>
  `mailto:${address}?subject=${encodeURIComponent(`[Contest appeal] ${caseCode}`)}`
