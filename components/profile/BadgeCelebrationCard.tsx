import { useTranslation } from 'react-i18next'
import { Modal, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { BadgeIcon } from '@/components/profile/BadgeIcon'
import type { BadgeSummary } from '@/lib/profile/badges'

interface BadgeCelebrationCardProps {
  /** The newest first; the others are only counted. */
  badges: readonly BadgeSummary[]
  onClose: () => void
  onViewWall: () => void
}

/** Announces badges that the member has just earned. */
export function BadgeCelebrationCard({ badges, onClose, onViewWall }: BadgeCelebrationCardProps) {
  const { t } = useTranslation('feed', { keyPrefix: 'celebrate.badge' })
  const [badge, ...others] = badges
  if (!badge) return null
  return (
    <Modal
      visible
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onClose}
    >
      <View className="flex-1 items-center justify-center bg-scrim p-6">
        <View
          accessibilityViewIsModal
          style={{ maxWidth: 340 }}
          className="w-full items-center rounded-3xl border border-line bg-surface p-6"
        >
          <View className="mb-5 h-32 w-32 items-center justify-center rounded-full bg-accent/10">
            <BadgeIcon {...badge} size={96} />
          </View>
          <Text className="text-xs font-bold tracking-[2px] text-accent">{t('heading')}</Text>
          <Text
            numberOfLines={2}
            accessibilityRole="header"
            className="mt-1 text-center text-xl font-bold text-ink"
          >
            {badge.name}
          </Text>
          {!!badge.description && (
            <Text className="mt-1 text-center text-sm text-muted">{badge.description}</Text>
          )}
          {others.length > 0 && (
            <Text className="mt-3 text-center text-sm font-semibold text-ink">
              {t('extra', { count: others.length })}
            </Text>
          )}
          <View className="mt-6 gap-2 self-stretch">
            <Button label={t('viewWall')} onPress={onViewWall} />
            <Button variant="secondary" label={t('dismiss')} onPress={onClose} />
          </View>
        </View>
      </View>
    </Modal>
  )
}
