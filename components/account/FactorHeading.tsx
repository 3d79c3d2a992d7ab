import { View } from 'react-native'

import { CentredText } from '@/components/core/CentredText'
import { Icon, type IconName } from '@/components/core/Icon'

interface FactorHeadingProps {
  icon: IconName
  title: string
  intro: string
}

/** Icon, title and introduction at the top of each step of the two-factor screen. */
export function FactorHeading({ icon, title, intro }: FactorHeadingProps) {
  return (
    <View className="items-center gap-2 pt-2">
      <View className="mb-1 h-16 w-16 items-center justify-center rounded-full bg-accent/10">
        <Icon name={icon} size={32} className="text-accent" />
      </View>
      <CentredText accessibilityRole="header" className="text-lg font-bold text-ink">
        {title}
      </CentredText>
      <CentredText className="text-sm text-muted">{intro}</CentredText>
    </View>
  )
}
