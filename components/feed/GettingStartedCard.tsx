import { useTranslation } from 'react-i18next'
import { Alert, Pressable, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Icon } from '@/components/core/Icon'
import { ListRow } from '@/components/core/ListRow'
import { GuideCard } from '@/components/feed/GuideCard'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useSessionStore } from '@/lib/core/session/session'
import {
  FOLLOW_TARGET,
  hasFollowedEnough,
  hasPosted,
  useGettingStartedDismissal,
  useOnboardingProgress,
} from '@/lib/feed/gettingStarted'

interface GettingStartedCardProps {
  onGoFollow: () => void
  /** Shows the card even if closed, with a button to show it on the home screen. */
  forceVisible?: boolean
  /** Called before another screen opens. */
  onNavigate?: () => void
}

/** A checklist with the first steps of a new member. */
export function GettingStartedCard({
  onGoFollow,
  forceVisible = false,
  onNavigate,
}: GettingStartedCardProps) {
  const { t } = useTranslation('feed')
  const push = useGuardedPush()
  const uid = useSessionStore((state) => state.session?.user.id)
  const { dismissed, setDismissed } = useGettingStartedDismissal(uid)
  const { data: progress, isError, refetch } = useOnboardingProgress(uid)

  if (!uid || (!forceVisible && dismissed !== false)) return null
  if (!progress) {
    if (!forceVisible) return null
    return (
      <Pressable
        accessibilityRole="button"
        onPress={() => void refetch()}
        className="min-h-14 items-center justify-center px-4 active:opacity-60"
      >
        <Text className="text-center text-sm text-muted">
          {t(isError ? 'loadMoreFailed' : 'gettingStarted.loading')}
        </Text>
      </Pressable>
    )
  }

  const open = (href: '/(tabs)/compose' | '/profile/edit') => {
    onNavigate?.()
    push(href)
  }
  const tasks = [
    { label: t('gettingStarted.profile'), isDone: true },
    {
      label: t('gettingStarted.follow', { n: FOLLOW_TARGET }),
      isDone: hasFollowedEnough(progress),
      onPress: onGoFollow,
    },
    {
      label: t('gettingStarted.post'),
      isDone: hasPosted(progress),
      onPress: () => open('/(tabs)/compose'),
    },
  ]
  const done = tasks.filter((task) => task.isDone).length

  const saveDismissal = async (value: boolean) => {
    try {
      await setDismissed(value)
      if (!value) Alert.alert(t('gettingStarted.entry'), t('gettingStarted.reopened'))
    } catch {
      Alert.alert(t('gettingStarted.saveFailed'))
    }
  }
  return (
    <GuideCard
      title={t('gettingStarted.title', { done, total: tasks.length })}
      close={
        forceVisible
          ? undefined
          : { label: t('gettingStarted.close'), onPress: () => void saveDismissal(true) }
      }
    >
      <View className="mx-4 mb-1 mt-1 h-1.5 overflow-hidden rounded-full bg-accent/15">
        <View
          className="h-full rounded-full bg-accent"
          style={{ width: `${(done / tasks.length) * 100}%` }}
        />
      </View>
      {tasks.map((task) => (
        <TaskRow key={task.label} {...task} />
      ))}
      <View className="mx-4 mt-1 overflow-hidden rounded-xl border border-line">
        <ListRow
          title={t('gettingStarted.optionalProfile')}
          subtitle={t('gettingStarted.optionalProfileHint')}
          onPress={() => open('/profile/edit')}
        />
      </View>
      {forceVisible && (
        <Button
          variant="ghost"
          label={t('gettingStarted.reopen')}
          onPress={() => void saveDismissal(false)}
          className="mt-1"
        />
      )}
      <Text className="px-4 pb-4 pt-3 text-xs text-muted">{t('gettingStarted.reward')}</Text>
    </GuideCard>
  )
}

interface TaskRowProps {
  label: string
  isDone: boolean
  onPress?: () => void
}

function TaskRow({ label, isDone, onPress }: TaskRowProps) {
  const canPress = !isDone && !!onPress
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={label}
      aria-checked={isDone}
      disabled={!canPress}
      onPress={onPress}
      className="min-h-11 flex-row items-center gap-3 px-4 active:bg-muted/10"
    >
      <Icon
        name={isDone ? 'checkmark-circle' : 'ellipse-outline'}
        size={22}
        className={isDone ? 'text-accent' : 'text-tabInactive'}
      />
      <Text
        className={`min-w-0 flex-1 text-base ${isDone ? 'text-muted line-through' : 'font-semibold text-ink'}`}
      >
        {label}
      </Text>
      {canPress && <Icon name="chevron-forward" size={18} className="text-tabInactive" />}
    </Pressable>
  )
}
