import { useTranslation } from 'react-i18next'
import { View, type ViewStyle } from 'react-native'

import { Icon } from '@/components/core/Icon'

/** Marks a pinned post, in a corner of its picture. */
export function PinBadge({ style = CORNER }: { style?: ViewStyle }) {
  const { t } = useTranslation('profile')
  return (
    <View
      accessible
      accessibilityLabel={t('pin.badge')}
      pointerEvents="none"
      style={style}
      className="absolute h-5 w-5 items-center justify-center rounded-full bg-black/55"
    >
      <View style={{ transform: [{ rotate: '35deg' }] }}>
        <Icon name="pin" size={11} color="#ffffff" />
      </View>
    </View>
  )
}

const CORNER = { top: 6, right: 6 }
