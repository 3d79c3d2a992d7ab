import { useState } from 'react'
import { Trans, useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Card } from '@/components/core/Card'
import { ChoiceChips } from '@/components/core/ChoiceChips'
import { EmptyState } from '@/components/core/EmptyState'
import { ListFailed } from '@/components/core/lists/ListFailed'
import { Page } from '@/components/core/Page'
import { PersonRow } from '@/components/core/PersonRow'
import { SegmentedControl } from '@/components/core/SegmentedControl'
import { ListSkeleton } from '@/components/core/Skeleton'
import { listView } from '@/lib/core/lists/pagedList'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useGuestMode } from '@/lib/core/session/session'
import {
  BOARDS,
  METRICS,
  refreshRankings,
  useOwnRank,
  useRanking,
  WINDOWS,
  type LeaderboardRowRecord,
  type RankingChoice,
} from '@/lib/profile/leaderboard'

/** The members with the most likes, comments or followers. */
export function Leaderboard() {
  const { t } = useTranslation('leaderboard')
  const [choice, setChoice] = useState<RankingChoice>({
    board: 'creator',
    metric: 'likes',
    window: 'week',
  })
  const choose = (change: Partial<RankingChoice>) => setChoice({ ...choice, ...change })
  const ranking = useRanking(choice)
  const isCreators = choice.board === 'creator'
  return (
    <Page title={t('title')} className="gap-4 py-4" onRefresh={refreshRankings}>
      <View className="gap-3 px-4">
        <SegmentedControl
          options={BOARDS.map((value) => ({ value, label: t(`board.${value}`) }))}
          value={choice.board}
          onChange={(board) => choose({ board })}
        />
        {isCreators && (
          <ChoiceChips
            options={METRICS}
            labelOf={(metric) => t(`metric.${metric}`)}
            value={choice.metric}
            onChange={(metric) => choose({ metric })}
          />
        )}
        <ChoiceChips
          options={WINDOWS}
          labelOf={(window) => t(`window.${window}`)}
          value={choice.window}
          onChange={(window) => choose({ window })}
        />
        {isCreators && <OwnRank choice={choice} />}
      </View>
      {ranking.data ? (
        <Rows rows={ranking.data} />
      ) : listView(ranking) === 'failed' ? (
        <ListFailed title={t('loadFailed.title')} hint={t('loadFailed.hint')} query={ranking} />
      ) : (
        <ListSkeleton />
      )}
    </Page>
  )
}

function OwnRank({ choice }: { choice: RankingChoice }) {
  const { t } = useTranslation('leaderboard')
  const { memberUid } = useGuestMode()
  const { data: own, isLoading } = useOwnRank(memberUid, choice)
  if (!memberUid || (own === undefined && !isLoading)) return null
  return (
    <Card className="min-h-16 justify-center px-4 py-3">
      <Text className="text-sm text-ink">
        {own ? (
          <Trans
            t={t}
            i18nKey="myRank.line"
            values={{ ...own }}
            components={{
              hl: <Text className="text-lg text-accent font-display" />,
              meta: <Text className="text-muted" />,
            }}
          />
        ) : (
          // Null means that the member has no rank. While loading, `own` is undefined.
          own === null && t('myRank.none')
        )}
      </Text>
    </Card>
  )
}

const PODIUM = 3

function Rows({ rows }: { rows: readonly LeaderboardRowRecord[] }) {
  const { t } = useTranslation('leaderboard')
  const push = useGuardedPush()
  if (!rows.length) return <EmptyState title={t('empty.title')} hint={t('empty.hint')} />
  return (
    <View>
      {rows.map((member) => (
        <PersonRow
          key={member.id}
          id={member.id}
          profile={member}
          size={40}
          left={<Rank rank={member.rank} />}
          right={<Text className="text-lg text-accent font-display">{member.score}</Text>}
          onPress={() => push({ pathname: '/user/[id]', params: { id: member.id } })}
        />
      ))}
    </View>
  )
}

const Rank = ({ rank }: { rank: number }) => (
  <View
    className={`h-7 w-7 items-center justify-center rounded-full ${rank <= PODIUM ? 'bg-accent' : 'bg-ink'}`}
  >
    <Text
      allowFontScaling={false}
      className={`text-xs font-bold ${rank <= PODIUM ? 'text-white' : 'text-paper'}`}
    >
      {rank}
    </Text>
  </View>
)
