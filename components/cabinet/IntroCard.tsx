import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { Button } from '@/components/core/Button'

interface IntroCardProps {
  syncs: boolean
  onClose: () => void
}

/** Introduces the designer, until somebody has closed this card on the device. */
export function IntroCard({ syncs, onClose }: IntroCardProps) {
  const { t } = useTranslation('collection')
  return (
    <View className="absolute inset-0 items-center justify-center bg-scrim p-6">
      <View
        accessibilityRole="alert"
        accessibilityViewIsModal
        className="w-full max-w-[420px] gap-3 rounded-3xl bg-surface p-6"
      >
        <Text className="text-lg font-bold text-ink">{t('cabinetLab.introTitle')}</Text>
        <Text className="mb-2 text-base text-muted">
          {t(syncs ? 'cabinetLab.sync.notice' : 'cabinetLab.introBodyApp')}
        </Text>
        <Button label={t('cabinetLab.introOk')} onPress={onClose} />
      </View>
    </View>
  )
}
