import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { ContestCard } from '@/components/contests/ContestBoxes'
import { ContestLink } from '@/components/contests/ContestButtons'
import { Muted } from '@/components/contests/ContestText'
import { useContestColors } from '@/lib/contests/look'
import { usedVotes, type ContestVotesRecord } from '@/lib/contests/votes'

/** With more votes than this, no bars are shown: the number alone is easier to read. */
const BARS_MAX = 10

interface QuotaCardProps {
  votes: ContestVotesRecord
  /** Opens the list of the member's votes. */
  onMine?: () => void
}

/** How many votes the member has, and how many are left. */
export function QuotaCard({ votes, onMine }: QuotaCardProps) {
  const { t } = useTranslation('contest')
  const { c } = useContestColors()
  const { max_votes: max, remaining } = votes
  const used = usedVotes(votes)
  // On the screen that lists the votes, the card is only a summary if the member can't vote.
  const isClosed = !onMine && !votes.can_vote
  const bars = max > 0 && max <= BARS_MAX ? Array.from({ length: max }, (_, bar) => bar) : []
  return (
    <ContestCard style={{ gap: 12 }}>
      <View style={{ flexDirection: 'row', justifyContent: 'space-between', gap: 12 }}>
        <View style={{ flex: 1, gap: 2 }}>
          <Text
            accessibilityRole="header"
            style={{ color: c.ink, fontSize: 16, fontWeight: '600' }}
          >
            {isClosed
              ? t('myVotes.summary', { used, max })
              : t('detail.quotaTitle', { count: max })}
          </Text>
          {!isClosed && <Muted>{t('detail.quotaRule')}</Muted>}
        </View>
        <Text style={{ color: c.ink, fontSize: 12, fontWeight: '400' }}>
          {t('detail.quotaRemaining', { count: remaining })}
        </Text>
      </View>
      {bars.length > 0 && (
        <View aria-hidden style={{ flexDirection: 'row', gap: 6 }}>
          {bars.map((bar) => (
            <View
              key={bar}
              style={{
                flex: 1,
                height: 4,
                borderRadius: 2,
                backgroundColor: bar < used ? c.accent : c.soft,
              }}
            />
          ))}
        </View>
      )}
      <Muted>{t(isClosed ? 'myVotes.closedHint' : 'detail.quotaNote')}</Muted>
      {onMine && <ContestLink label={t('detail.quotaMine', { count: used })} onPress={onMine} />}
    </ContestCard>
  )
}
