import { useRouter } from 'expo-router'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, ScrollView, Text, View } from 'react-native'

import { Avatar } from '@/components/core/Avatar'
import { Icon } from '@/components/core/Icon'
import { RetryLine } from '@/components/core/lists/ListFooter'
import { Skeleton } from '@/components/core/Skeleton'
import { listView } from '@/lib/core/lists/pagedList'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { METRICS, useTopMembers, type Metric } from '@/lib/profile/leaderboard'

const PODIUM = 3

/** The ten most liked, or most commented, members as a row of avatars. */
export function LeaderboardStrip() {
  const { t } = useTranslation('leaderboard')
  const router = useRouter()
  const push = useGuardedPush()
  const [metric, setMetric] = useState<Metric>('likes')
  const board = useTopMembers(metric)
  const view = listView(board)

  function renderMembers() {
    if (view === 'failed') return <RetryLine onPress={board.refetch} />
    if (view === 'loading') return <MembersSkeleton />
    if (!board.data?.length) {
      return <Text className="px-4 text-center text-sm text-muted">{t('strip.empty')}</Text>
    }
    return (
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingHorizontal: 16, paddingTop: 4, gap: 14 }}
      >
        {board.data.map((member, index) => (
          <RankedMember
            key={member.id}
            member={member}
            position={index + 1}
            onPress={() => push({ pathname: '/user/[id]', params: { id: member.id } })}
          />
        ))}
      </ScrollView>
    )
  }

  return (
    <View className="pb-3">
      <View className="flex-row flex-wrap items-center px-4">
        <Pressable
          accessibilityRole="button"
          accessibilityHint={t('strip.boards')}
          onPress={() => router.push('/leaderboard')}
          className="min-h-11 min-w-24 flex-1 flex-row items-center gap-1 active:opacity-60"
        >
          <Text numberOfLines={1} className="shrink text-base font-bold text-ink">
            {t('title')}
          </Text>
          <Icon name="chevron-forward" size={16} className="text-accent" />
        </Pressable>
        <View accessibilityRole="radiogroup" className="flex-row gap-4">
          {METRICS.map((choice) => (
            <Pressable
              key={choice}
              accessibilityRole="radio"
              accessibilityState={{ checked: choice === metric }}
              hitSlop={{ left: 8, right: 8 }}
              onPress={() => setMetric(choice)}
              className="min-h-11 justify-center active:opacity-60"
            >
              <Text
                className={`text-xs font-semibold ${choice === metric ? 'text-accent' : 'text-muted'}`}
              >
                {t(`metric.${choice}`)}
              </Text>
            </Pressable>
          ))}
        </View>
      </View>
      {/* As high as a row of members, also while it shows something else. */}
      <View className="min-h-28 justify-center">{renderMembers()}</View>
    </View>
  )
}

/** Placeholders, so that the posts below don't move when the members have loaded. */
const MembersSkeleton = () => (
  <View
    className="flex-row gap-3.5 overflow-hidden px-4 pt-1"
    importantForAccessibility="no-hide-descendants"
  >
    {Array.from({ length: 8 }, (_, index) => (
      <View key={index} className="w-16 items-center">
        <Skeleton style={{ width: 56, height: 56, borderRadius: 28 }} />
      </View>
    ))}
  </View>
)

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
