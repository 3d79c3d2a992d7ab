import { useRouter } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { Chip } from '@/components/core/Chip'
import { STRIP_METRICS, useTopMembers, type StripMetric } from '@/lib/profile/leaderboard'
import { useGuardedPush } from '@/lib/core/guardedPush'

const PODIUM = 3

/** The ten most liked, or most commented, members as a row of avatars. */
export function LeaderboardStrip() {
  const { t } = useTranslation('leaderboard')
  const router = useRouter()
  const push = useGuardedPush()
  const [metric, setMetric] = useState<StripMetric>('likes')
  const { data: members = [] } = useTopMembers(metric)
  return (
    <View className="gap-2 pb-4">
      <Pressable
        accessibilityRole="button"
        onPress={() => router.push('/leaderboard')}
        className="min-h-11 flex-row items-center gap-3 px-4 active:opacity-60"
      >
        <Text className="text-base font-bold text-ink">{t('title')}</Text>
        <Text numberOfLines={1} className="flex-1 text-right text-xs font-semibold text-accent">
          {t('strip.boards')}
        </Text>
      </Pressable>
      <View accessibilityRole="radiogroup" className="flex-row gap-2 px-4">
        {STRIP_METRICS.map((choice) => (
          <Chip
            key={choice}
            radio
            label={t(`metric.${choice}`)}
            selected={choice === metric}
            onPress={() => setMetric(choice)}
          />
        ))}
      </View>
      {members.length === 0 ? (
        <Text className="px-4 py-3 text-sm text-muted">{t('strip.empty')}</Text>
      ) : (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={{ paddingHorizontal: 16, paddingTop: 4, gap: 14 }}
        >
          {members.map((member, index) => (
            <RankedMember
              key={member.id}
              member={member}
              position={index + 1}
              onPress={() => push({ pathname: '/user/[id]', params: { id: member.id } })}
            />
          ))}
        </ScrollView>
      )}
    </View>
  )
}

interface RankedMemberProps {
  member: {
    id: string
    username: string | null
    display_name: string | null
    avatar_url: string | null
    score: number
  }
  position: number
  onPress: () => void
}

function RankedMember({ member, position, onPress }: RankedMemberProps) {
  const name = member.display_name || member.username
  const isOnPodium = position <= PODIUM
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${position}. ${name}, ${member.score}`}
      onPress={onPress}
      className="w-16 items-center gap-1 active:opacity-60"
    >
      <View>
        <Avatar path={member.avatar_url} size={56} name={name} seed={member.id} />
        <View
          className={`absolute -left-1 -top-1 h-5 w-5 items-center justify-center rounded-full ${isOnPodium ? 'bg-accent' : 'bg-ink'}`}
        >
          <Text
            allowFontScaling={false}
            className={`text-2xs font-bold ${isOnPodium ? 'text-white' : 'text-paper'}`}
          >
            {position}
          </Text>
        </View>
      </View>
      <Text numberOfLines={1} className="max-w-full text-center text-xs text-ink">
        {name}
      </Text>
      <Text className="text-xs text-muted font-display-medium">{member.score}</Text>
    </Pressable>
  )
}
