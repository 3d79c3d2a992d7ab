import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { useInsets } from '@/lib/core/theme'
import { useIsOffline } from '@/lib/shell/connectivity'

interface OfflineBannerProps {
  /** The member's profile could not be read again yet. */
  revalidating?: boolean
}

export function OfflineBanner({ revalidating = false }: OfflineBannerProps) {
  const { t } = useTranslation()
  const { top } = useInsets()
  const isOffline = useIsOffline()
  if (!isOffline && !revalidating) return null
  return (
    <View
      accessibilityRole="alert"
      accessibilityLiveRegion="polite"
      style={{ position: 'absolute', top, right: 0, left: 0, zIndex: 50, pointerEvents: 'none' }}
      className="bg-heart px-4"
    >
      {/* No taller, or it would cut off the titles of the screens below. */}
      <Text numberOfLines={1} className="text-center text-xs font-bold leading-4 text-white">
        {t(isOffline ? 'offline.offline' : 'offline.unstable')}
      </Text>
    </View>
  )
}
