import type { Ref } from 'react'
import { useTranslation } from 'react-i18next'
import { Pressable, Text, useWindowDimensions, type View } from 'react-native'

import type { QualityState } from '@/lib/cabinet/page/uiChannel'

const LEVELS = {
  high: 'cabinetLab.qualityHigh',
  medium: 'cabinetLab.qualityMedium',
  low: 'cabinetLab.qualityLow',
} as const
const REALISM = {
  on: 'cabinetLab.realOn',
  off: 'cabinetLab.realOff',
  unavailable: 'cabinetLab.realUnavailable',
} as const

interface QualityButtonProps {
  ref: Ref<View>
  quality?: QualityState
  disabled: boolean
  onPress: () => void
}

/** Shows the page's graphics quality and opens the page's own quality panel. */
export function QualityButton({ ref, quality, disabled, onPress }: QualityButtonProps) {
  const { t } = useTranslation('collection')
  const { width } = useWindowDimensions()
  const summary = quality
    ? `${t(LEVELS[quality.level])} · ${t(REALISM[quality.real])}`
    : t('cabinetLab.qualityNotReady')
  return (
    <Pressable
      ref={ref}
      accessibilityRole="button"
      accessibilityLabel={t('cabinetLab.quality')}
      accessibilityHint={summary}
      accessibilityState={{ disabled, expanded: quality?.panelOpen === true }}
      disabled={disabled}
      onPress={onPress}
      style={{ maxWidth: width >= 480 ? 164 : 136 }}
      className={`min-h-11 min-w-11 justify-center rounded-xl px-2 active:bg-muted/15 ${disabled ? 'opacity-40' : ''}`}
    >
      <Text numberOfLines={1} className="text-right text-sm font-semibold text-accent">
        {t('cabinetLab.quality')}
      </Text>
      {width >= 380 && (
        <Text numberOfLines={1} className="text-right text-2xs text-muted">
          {summary}
        </Text>
      )}
    </Pressable>
  )
}
