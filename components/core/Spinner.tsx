import { useTranslation } from 'react-i18next'
import { ActivityIndicator, View } from 'react-native'

import { useThemeColors } from '@/lib/core/theme'

interface SpinnerProps {
  size?: 'small' | 'large'
  color?: string
  /** Fills the parent, for a screen that is still loading. */
  fill?: boolean
}

export function Spinner({ size = 'small', color, fill = false }: SpinnerProps) {
  const { t } = useTranslation()
  const { accent } = useThemeColors()
  const spinner = (
    <ActivityIndicator
      size={size}
      color={color ?? accent}
      accessibilityRole="progressbar"
      accessibilityLabel={t('action.loading')}
    />
  )
  return fill ? <View className="flex-1 items-center justify-center p-8">{spinner}</View> : spinner
}
