import { onlineManager } from '@tanstack/react-query'
import { useState, useSyncExternalStore } from 'react'
import { RefreshControl, type RefreshControlProps } from 'react-native'

import { useThemeColors } from '@/lib/core/theme'

const subscribe = (listener: () => void) => onlineManager.subscribe(listener)
const isOnlineNow = () => onlineManager.isOnline()

interface PullToRefreshProps extends Omit<RefreshControlProps, 'refreshing' | 'onRefresh'> {
  onRefresh: () => Promise<unknown>
}

/**
 * Pull-to-refresh. Its indicator shows only for the member's own pulls, not for refetches in the
 * background, and not while offline.
 */
export function PullToRefresh({ onRefresh, ...control }: PullToRefreshProps) {
  const { accent, surface } = useThemeColors()
  const [isPulled, setIsPulled] = useState(false)
  const isOnline = useSyncExternalStore(subscribe, isOnlineNow)
  const refresh = () => {
    setIsPulled(true)
    void onRefresh().finally(() => setIsPulled(false))
  }
  return (
    <RefreshControl
      colors={[accent]}
      tintColor={accent}
      progressBackgroundColor={surface}
      {...control}
      refreshing={isPulled && isOnline}
      onRefresh={refresh}
    />
  )
}
