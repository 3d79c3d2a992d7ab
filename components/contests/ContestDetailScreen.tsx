import { useQuery } from '@tanstack/react-query'
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { ContestArt } from '@/components/contests/ContestArt'
import { PhaseChip } from '@/components/contests/ContestButtons'
import { ContestInfo } from '@/components/contests/ContestInfo'
import { ContestScreen, ContestScroll, QueryPlaceholder } from '@/components/contests/ContestPage'
import { useContestName } from '@/components/contests/ContestRow'
import { UnderlineTabs } from '@/components/contests/ContestTabs'
import { Eyebrow, Heading, Muted } from '@/components/contests/ContestText'
import { ContestWorks } from '@/components/contests/ContestWorks'
import { RewardRow } from '@/components/contests/Honors'
import { contestDetailQuery, contestField, type ContestDetailRecord } from '@/lib/contests/contests'
import { useContestColors } from '@/lib/contests/look'
import { contestWhen, scheduleBlocks, votingLength } from '@/lib/contests/phases'
import { stamp } from '@/lib/core/clock'
import { useFreshOnReturn, useIsScreenVisible } from '@/lib/core/screens/screenVisibility'
import { useReader } from '@/lib/core/session/session'

/** The page of a contest, whose content depends on the phase. */
export function ContestDetailScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('contest')
  const query = useContestDetail(id)
  return (
    <ContestScreen title={t('detail.title')}>
      {query.data ? (
        <ContestScroll onRefresh={query.refetch}>
          <Contest contest={query.data} />
        </ContestScroll>
      ) : (
        <QueryPlaceholder
          query={query}
          failed={t('detail.loadFailed')}
          notFound={t('detail.notFound')}
        />
      )}
    </ContestScreen>
  )
}

/** Loads a contest. Refetches it every minute while it is visible, since its phase may change. */
export function useContestDetail(id: string) {
  const reader = useReader()
  const isVisible = useIsScreenVisible()
  const contest = contestDetailQuery(id, !reader?.uid)
  useFreshOnReturn(contest.queryKey)
  return useQuery({
    ...contest,
    enabled: !!reader,
    refetchInterval: isVisible && 60_000,
  })
}

function Contest({ contest }: { contest: ContestDetailRecord }) {
  const { t, i18n } = useTranslation('contest')
  const [tab, setTab] = useState<'works' | 'info'>('works')
  const name = useContestName()(contest)
  const theme = contestField(contest, 'theme', i18n.language)
  const { award_top_n: awards } = contest
  return (
    <>
      {contest.cover_path && (
        <ContestArt contest={contest} name={name} style={{ height: 170, borderRadius: 14 }} />
      )}
      <View style={{ gap: 8 }}>
        <Eyebrow>{t('home.heroEyebrow')}</Eyebrow>
        <PhaseChip phase={contest.phase} />
        <Heading text={name} size={26} />
        {!!theme && <Muted>{theme}</Muted>}
      </View>
      {(awards > 0 || contest.award_tiers.length > 0) && (
        <RewardRow
          title={t('detail.rewardTitle')}
          body={awards > 0 ? t('detail.rewardBody', { count: awards }) : undefined}
        />
      )}
      <Schedule contest={contest} />
      <UnderlineTabs
        items={[
          {
            key: 'works',
            label: t(contest.phase === 'published' ? 'detail.tabResult' : 'detail.tabWorks'),
          },
          { key: 'info', label: t('detail.tabInfo') },
        ]}
        value={tab}
        onChange={setTab}
      />
      {tab === 'works' ? <ContestWorks contest={contest} /> : <ContestInfo contest={contest} />}
    </>
  )
}

function Schedule({ contest }: { contest: ContestDetailRecord }) {
  const { t } = useTranslation('contest')
  const { c } = useContestColors()
  const blocks = scheduleBlocks(contest)
  const next = contestWhen(contest)
  const isBeforeVoting = ['upcoming', 'submission', 'review'].includes(contest.phase)
  const length = isBeforeVoting ? votingLength(contest.voting_duration_seconds) : null
  if (!blocks.length && !next && !length) return null
  return (
    <View style={{ gap: 8 }}>
      {blocks.length > 0 && (
        <View style={{ flexDirection: 'row', gap: 10 }}>
          {blocks.map(({ key, text }) => (
            <View key={key} style={{ flex: 1, gap: 3 }}>
              <Muted>{t(`detail.scheduleLabel.${key}`)}</Muted>
              <Text
                style={{
                  color: c.ink,
                  fontSize: 13,
                  fontWeight: '600',
                  fontVariant: ['tabular-nums'],
                }}
              >
                {text}
              </Text>
            </View>
          ))}
        </View>
      )}
      {next && (
        <Muted>{`${t(`timeline.${next.key}`)} ${stamp(next.at, 'YYYY.MM.DD HH:mm')}`}</Muted>
      )}
      {length && (
        <Muted>
          {!length.days
            ? t('detail.votingLength.hours', { count: length.hours })
            : !length.hours
              ? t('detail.votingLength.days', { count: length.days })
              : t('detail.votingLength.daysHours', length)}
        </Muted>
      )}
    </View>
  )
}
