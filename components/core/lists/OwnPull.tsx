import { onlineManager } from '@tanstack/react-query'
import { useState, useSyncExternalStore } from 'react'
import { RefreshControl, type RefreshControlProps } from 'react-native'

import { useThemeColors } from '@/lib/core/theme'

const subscribe = (listener: () => void) => onlineManager.subscribe(listener)
const isOnlineNow = () => onlineManager.isOnline()

interface OwnPullProps extends Omit<RefreshControlProps, 'refreshing' | 'onRefresh'> {
  onRefresh: () => Promise<unknown>
}

/**
 * Pulling down reads again; the indicator shows for the member's own pulls only, and not while they
 * wait for the network.
 */
export function OwnPull({ onRefresh, ...control }: OwnPullProps) {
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
