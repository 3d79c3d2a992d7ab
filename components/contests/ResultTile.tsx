import { useTranslation } from 'react-i18next'
import { Pressable, Text, View } from 'react-native'

import { ContestChip } from '@/components/contests/ContestButtons'
import { Muted } from '@/components/contests/ContestText'
import { EntryImage } from '@/components/contests/EntryImage'
import { useAuthorName } from '@/components/contests/EntryTile'
import { BadgeIcon } from '@/components/profile/BadgeIcon'
import { useContestColors } from '@/lib/contests/look'
import type { RankedRow } from '@/lib/contests/results'
import { localizedText } from '@/lib/core/backend/translatedColumns'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { getKnownBadgeTier } from '@/lib/profile/badges'

const MARGIN = 10
const BORDER = 1

interface ResultTileProps {
  row: RankedRow
  width: number
  /** Whether to label winners, for lists that also hold entries without an award. */
  showsAward: boolean
}

/** An entry with its rank, and what it won. */
export function ResultTile({ row, width, showsAward }: ResultTileProps) {
  const { t, i18n } = useTranslation('contest')
  const { c } = useContestColors()
  const push = useGuardedPush()
  const nameOf = useAuthorName()
  const { entry, badge, title } = row
  const rank =
    row.rank === null
      ? ''
      : [t('results.rank', { rank: row.rank }), row.tied && t('results.tie')]
          .filter(Boolean)
          .join(' · ')
  return (
    <Pressable
      accessibilityRole={entry ? 'button' : undefined}
      disabled={!entry}
      onPress={() => entry && push({ pathname: '/post/[id]', params: { id: entry.post_id } })}
      className="active:opacity-80"
      style={[TILE, { width, borderColor: c.line, backgroundColor: c.paper }]}
    >
      <EntryImage cover={entry?.cover} size={width - 2 * (MARGIN + BORDER)} />
      <View style={{ flexDirection: 'row', justifyContent: 'space-between', gap: 6 }}>
        <Text
          numberOfLines={1}
          adjustsFontSizeToFit
          style={{ flexShrink: 1, color: c.honor, fontSize: 12, fontWeight: '700' }}
        >
          {rank}
        </Text>
        <Text style={{ color: c.ink, fontSize: 12, fontWeight: '400' }}>
          {t('results.votes', { count: row.votes })}
        </Text>
      </View>
      {entry ? (
        <Text numberOfLines={1} style={{ color: c.ink, fontSize: 13, fontWeight: '600' }}>
          {nameOf(entry)}
        </Text>
      ) : (
        <Muted>{t(row.wasRemoved ? 'results.removed' : 'results.unavailable')}</Muted>
      )}
      {showsAward && row.awarded && <ContestChip tone="honor" label={t('results.awarded')} />}
      {row.awarded && badge && (
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: 6 }}>
          <BadgeIcon
            code={badge.code}
            icon={badge.icon ?? 'crown'}
            tier={getKnownBadgeTier(badge.code) ?? 1}
            size={24}
          />
          <Text
            numberOfLines={1}
            adjustsFontSizeToFit
            style={{ flexShrink: 1, color: c.ink, fontSize: 12, fontWeight: '700' }}
          >
            {localizedText(badge.name_i18n, badge.name, i18n.language)}
          </Text>
        </View>
      )}
      {row.awarded && title && (
        <Text numberOfLines={1} style={{ color: c.honor, fontSize: 12, fontWeight: '400' }}>
          {localizedText(title.name_i18n, title.name, i18n.language)}
        </Text>
      )}
      {row.restored_during_voting && <Muted>{t('results.restored')}</Muted>}
    </Pressable>
  )
}

const TILE = { gap: 7, padding: MARGIN, borderWidth: BORDER, borderRadius: 12 } as const
