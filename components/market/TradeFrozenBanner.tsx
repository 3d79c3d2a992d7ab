import { useTranslation } from 'react-i18next'
import { Text } from 'react-native'

import { Card } from '@/components/core/Card'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useSessionStore } from '@/lib/core/session/session'

/** Tells members why they may not trade, and leads to the appeal form. */
export function TradeFrozenBanner() {
  const { t } = useTranslation('appeal')
  const push = useGuardedPush()
  const isFrozen = useSessionStore((state) => !!state.profile?.trade_frozen)
  const reason = useSessionStore(({ profile }) =>
    // Without a moderator's own words, the stored reason is a Chinese one.
    profile?.manual_frozen && !profile.manual_frozen_reason?.trim()
      ? t('sanction.manualBase')
      : profile?.trade_frozen_reason,
  )
  if (!isFrozen) return null
  return (
    <Card onPress={() => push('/appeals/new')} className="gap-1 p-4">
      <Text className="text-base font-bold text-danger">{t('banner.title')}</Text>
      <Text numberOfLines={3} className="text-sm text-ink">
        {t('banner.body', { reason: reason ?? t('banner.fallbackReason') })}
      </Text>
      <Text className="text-sm font-semibold text-accent">{t('banner.cta')}</Text>
    </Card>
  )
}
