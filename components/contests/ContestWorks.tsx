import { useQuery } from '@tanstack/react-query'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Callout, ContestCard, RulesBlock } from '@/components/contests/ContestBoxes'
import { ContestButton } from '@/components/contests/ContestButtons'
import { useContestRules } from '@/components/contests/ContestInfo'
import { Eyebrow, Heading, Muted } from '@/components/contests/ContestText'
import { Medal } from '@/components/contests/Honors'
import { QuotaCard } from '@/components/contests/QuotaCard'
import type { ContestDetailRecord } from '@/lib/contests/contests'
import { useContestColors } from '@/lib/contests/look'
import { canSubmitIn, canVoteIn, canWithdrawIn } from '@/lib/contests/phases'
import { pickText } from '@/lib/contests/texts'
import { myVotesQuery } from '@/lib/contests/votes'
import { stamp } from '@/lib/core/clock'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useGuestMode } from '@/lib/core/session/session'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

const KINDS = ['reschedule', 'delay', 'abort', 'notice'] as const

/** What the reader can do in the contest's current phase. */
export function ContestWorks({ contest }: { contest: ContestDetailRecord }) {
  const { t, i18n } = useTranslation('contest')
  const rules = useContestRules()(contest)
  const { phase, my_entry: myEntry } = contest
  return (
    <View style={{ gap: 14 }}>
      {contest.announcements.map(({ id, kind, body, created_at }) => (
        <Callout
          accent
          key={id}
          title={`${t(`detail.announcementKind.${KINDS.find((known) => known === kind) ?? 'notice'}`)} · ${stamp(created_at, 'YYYY/MM/DD HH:mm')}`}
          text={pickText(body, i18n.language)}
        />
      ))}
      {phase === 'submission' && <Nomination contest={contest} />}
      {(phase === 'upcoming' || phase === 'review' || phase === 'post_vote_review') && (
        <Callout title={t(`phase.${phase}`)} text={t(`phaseHint.${phase}`)} />
      )}
      {phase === 'voting' && <OwnQuota contest={contest} />}
      {canWithdrawIn(phase) && <EntriesLinks contest={contest} />}
      {phase === 'published' && <ResultsLink contest={contest} />}
      {phase === 'aborted' && <AbortReason contest={contest} />}
      {myEntry && phase !== 'aborted' && phase !== 'submission' && (
        <Muted>{t('detail.myEntryYes')}</Muted>
      )}
      {phase !== 'aborted' && <RulesBlock title={t('detail.rulesToggle')} items={rules} />}
    </View>
  )
}

/** Returns functions that open the contest's member screens. Guests sign in first. */
function useMemberScreens({ id }: ContestDetailRecord) {
  const push = useGuardedPush()
  const signInFirst = usePublicAuthAction()
  return {
    enter: () =>
      signInFirst(`/contests/${id}/enter`, () =>
        push({ pathname: '/contests/[id]/enter', params: { id } }),
      ),
    myVotes: () =>
      signInFirst(`/contests/${id}/my-votes`, () =>
        push({ pathname: '/contests/[id]/my-votes', params: { id } }),
      ),
  }
}

function Nomination({ contest }: { contest: ContestDetailRecord }) {
  const { t } = useTranslation('contest')
  const { enter } = useMemberScreens(contest)
  const hasEntry = !!contest.my_entry
  return (
    <Callout
      title={t(hasEntry ? 'detail.nomination.titleHave' : 'detail.nomination.titleNone')}
      text={t(hasEntry ? 'detail.nomination.bodyHave' : 'detail.nomination.bodyNone')}
    >
      <ContestButton
        variant="primary"
        style={{ marginTop: 8 }}
        label={t(hasEntry ? 'detail.manageEntry' : 'detail.nomination.pick')}
        onPress={enter}
      />
    </Callout>
  )
}

function OwnQuota({ contest }: { contest: ContestDetailRecord }) {
  const { t } = useTranslation('contest')
  const { myVotes } = useMemberScreens(contest)
  const { isMemberReady } = useGuestMode()
  const { data: votes } = useQuery({ ...myVotesQuery(contest.id), enabled: isMemberReady })
  if (votes?.history_cleared) return null
  return votes ? (
    <QuotaCard votes={votes} onMine={myVotes} />
  ) : (
    <Callout text={t('phaseHint.voting', { count: contest.max_votes_per_user })} />
  )
}

function EntriesLinks({ contest }: { contest: ContestDetailRecord }) {
  const { t } = useTranslation('contest')
  const push = useGuardedPush()
  const { enter, myVotes } = useMemberScreens(contest)
  const { id, phase, entry_count: entries } = contest
  return (
    <View style={{ gap: 10 }}>
      {entries !== null && <Muted>{t('list.entryCount', { count: entries })}</Muted>}
      <ContestButton
        wide
        hasArrow
        variant={canVoteIn(phase) ? 'primary' : 'outline'}
        label={t(canVoteIn(phase) ? 'detail.viewEntriesVote' : 'detail.viewEntries')}
        onPress={() => push({ pathname: '/contests/[id]/entries', params: { id } })}
      />
      {contest.my_entry && !canSubmitIn(phase) && (
        <ContestButton wide label={t('detail.manageEntry')} onPress={enter} />
      )}
      {phase === 'post_vote_review' && (
        <ContestButton wide label={t('detail.myVotes')} onPress={myVotes} />
      )}
    </View>
  )
}

function ResultsLink({ contest }: { contest: ContestDetailRecord }) {
  const { t } = useTranslation('contest')
  const push = useGuardedPush()
  const at = stamp(contest.published_at, 'YYYY.MM.DD')
  return (
    <View style={{ alignItems: 'center', gap: 10, paddingVertical: 14 }}>
      <Medal size={43} />
      <Eyebrow>{t('detail.publishedOn', { at })}</Eyebrow>
      <Heading centred text={t('detail.resultsHeadline')} />
      <ContestButton
        hasArrow
        variant="primary"
        style={{ alignSelf: 'center' }}
        label={t('detail.viewResults')}
        onPress={() => push({ pathname: '/contests/[id]/results', params: { id: contest.id } })}
      />
    </View>
  )
}

function AbortReason({ contest }: { contest: ContestDetailRecord }) {
  const { t, i18n } = useTranslation('contest')
  const { c } = useContestColors()
  return (
    <ContestCard style={{ gap: 6 }}>
      <Text style={{ color: c.ink, fontSize: 14, fontWeight: '700' }}>
        {t('detail.abortReason')}
      </Text>
      <Muted>{pickText(contest.abort_reason, i18n.language) || t('detail.abortNoReason')}</Muted>
    </ContestCard>
  )
}
