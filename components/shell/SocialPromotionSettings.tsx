import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { useSessionStore } from '@/lib/core/session/session'
import { usePromotionPermission } from '@/lib/shell/promotionPermission'

import { TextLink } from '@/components/core/TextLink'
import { SocialPromotionConsent } from '@/components/shell/SocialPromotionConsent'

interface SocialPromotionSettingsProps {
  /** Only lets the member withdraw a permission, and renders nothing if there is none. */
  withdrawalOnly?: boolean
  disabled?: boolean
  onBusyChange?: (busy: boolean) => void
  onWithdrawn?: () => void
}

/** Shows, grants and withdraws the signed-in member's permission for promotion. */
export function SocialPromotionSettings(props: SocialPromotionSettingsProps) {
  const userId = useSessionStore((state) => state.session?.user.id)
  return <PromotionSettingsForm key={userId ?? 'signed-out'} userId={userId} {...props} />
}

function PromotionSettingsForm({
  userId,
  withdrawalOnly = false,
  disabled = false,
  onBusyChange,
  onWithdrawn,
}: SocialPromotionSettingsProps & { userId: string | undefined }) {
  const { t } = useTranslation(['auth', 'common'])
  const { enabled, loadFailed, load, affirmed, setAffirmed, saving, save } = usePromotionPermission(
    { userId, disabled, onBusyChange, onWithdrawn },
  )
  if (withdrawalOnly && enabled === false) return null

  function status() {
    if (enabled !== null) return t(enabled ? 'socialPromotion.enabled' : 'socialPromotion.disabled')
    return t(loadFailed ? 'socialPromotion.loadFailed' : 'socialPromotion.loading')
  }

  return (
    <Card className="gap-3 p-4">
      <View className="gap-1">
        <Text className="text-sm font-bold text-ink">{t('socialPromotion.settingsTitle')}</Text>
        <Text accessibilityLiveRegion="polite" className="text-sm text-muted">
          {status()}
        </Text>
      </View>
      {enabled === null ? (
        loadFailed && (
          <TextLink align="start" label={t('socialPromotion.retry')} onPress={() => void load()} />
        )
      ) : (
        <>
          {enabled ? (
            <Text className="text-xs text-muted">{t('socialPromotion.withdrawal')}</Text>
          ) : (
            <SocialPromotionConsent
              checked={affirmed}
              onChange={setAffirmed}
              disabled={saving || disabled}
            />
          )}
          <Button
            label={
              saving
                ? t('common:action.saving')
                : t(enabled ? 'socialPromotion.withdraw' : 'socialPromotion.enable')
            }
            loading={saving}
            disabled={disabled || !(enabled || affirmed)}
            onPress={() => void save()}
          />
        </>
      )}
    </Card>
  )
}
