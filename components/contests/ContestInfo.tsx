import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { ContestCard, RulesBlock } from '@/components/contests/ContestBoxes'
import { useContestName } from '@/components/contests/ContestRow'
import { Eyebrow, Heading } from '@/components/contests/ContestText'
import { contestField, type ContestDetailRecord } from '@/lib/contests/contests'
import { useContestColors } from '@/lib/contests/look'

/** Returns a function that lists the rules of a contest. */
export function useContestRules() {
  const { t } = useTranslation('contest')
  return ({ max_votes_per_user, award_top_n }: ContestDetailRecord) => [
    t('detail.ruleOneEntry'),
    t('detail.ruleVotes', { count: max_votes_per_user }),
    ...(award_top_n > 0 ? [t('detail.ruleAwards', { count: award_top_n })] : []),
    t('detail.ruleLock'),
  ]
}

/** What the contest is about. */
export function ContestInfo({ contest }: { contest: ContestDetailRecord }) {
  const { t, i18n } = useTranslation('contest')
  const { c } = useContestColors()
  const rules = useContestRules()(contest)
  const tiers = contest.award_tiers
  return (
    <View style={{ gap: 18 }}>
      <Heading text={useContestName()(contest)} />
      {(['theme', 'description', 'reminder'] as const).map((field) => {
        const text = contestField(contest, field, i18n.language)
        return (
          !!text && (
            <View key={field} style={{ gap: 5 }}>
              <Eyebrow>{t(`detail.${field}`)}</Eyebrow>
              <Text
                selectable
                style={{ color: c.ink, fontSize: 14, fontWeight: '400', lineHeight: 22 }}
              >
                {text}
              </Text>
            </View>
          )
        )
      })}
      {contest.phase !== 'aborted' && (
        <RulesBlock defaultOpen title={t('detail.rules')} items={rules} />
      )}
      {tiers.length > 0 && (
        <View style={{ gap: 8 }}>
          <Eyebrow>{t('detail.awards')}</Eyebrow>
          <ContestCard style={{ gap: 10 }}>
            {tiers.map(({ rank_from: from, rank_to: to }) => (
              <View
                key={`${from}-${to}`}
                style={{ flexDirection: 'row', justifyContent: 'space-between', gap: 12 }}
              >
                <Text style={{ color: c.honor, fontSize: 13, fontWeight: '700' }}>
                  {from === to
                    ? t('detail.tierSingle', { rank: from })
                    : t('detail.tierRange', { from, to })}
                </Text>
                <Text style={{ flexShrink: 1, color: c.ink, fontSize: 13, fontWeight: '400' }}>
                  {t('detail.tierReward')}
                </Text>
              </View>
            ))}
          </ContestCard>
        </View>
      )}
    </View>
  )
}
