import type { PropsWithChildren } from 'react'
import { useTranslation } from 'react-i18next'
import { Text, View } from 'react-native'

import { ScreenTop } from '@/lib/core/screens/screenTop'
import { useInsets } from '@/lib/core/theme'
import { useIsOffline } from '@/lib/shell/connectivity'

const HEIGHT = 18

interface OfflineBannerProps extends PropsWithChildren {
  /** Whether the session and profile are being reloaded after a temporary failure. */
  revalidating: boolean
}

/**
 * Shows below the status bar that the app is offline or the connection unstable. The screens move
 * down to make room.
 */
export function OfflineBanner({ revalidating, children }: OfflineBannerProps) {
  const { t } = useTranslation()
  const { top } = useInsets()
  const isOffline = useIsOffline()
  const isShown = isOffline || revalidating
  const room = isShown ? HEIGHT : 0
  return (
    <View className="flex-1 bg-surface" style={{ paddingTop: room }}>
      <ScreenTop value={room}>{children}</ScreenTop>
      {isShown && (
        <View
          accessibilityRole="alert"
          accessibilityLiveRegion="polite"
          pointerEvents="none"
          style={{ position: 'absolute', top, right: 0, left: 0, height: HEIGHT }}
          className="justify-center bg-heart px-4"
        >
          <Text
            numberOfLines={1}
            adjustsFontSizeToFit
            maxFontSizeMultiplier={1}
            className="text-center text-xs font-bold leading-4 text-white"
          >
            {t(isOffline ? 'offline.offline' : 'offline.unstable')}
          </Text>
        </View>
      )}
    </View>
  )
}
