import type { QueryKey } from '@tanstack/react-query'
import { useIsFocused } from 'expo-router'
import { useEffect, useEffectEvent, useSyncExternalStore } from 'react'
import { AppState } from 'react-native'

import { queryClient } from '@/lib/core/queryClient'

const subscribe = (listener: () => void) => {
  const subscription = AppState.addEventListener('change', listener)
  return () => subscription.remove()
}
const isInFront = () => AppState.currentState !== 'background'

/**
 * Whether somebody looks at the screen now. Covered screens stay mounted: what they read again and
 * again is to wait until they are in front.
 */
export function useWatched(): boolean {
  const isForeground = useSyncExternalStore(subscribe, isInFront)
  return useIsFocused() && isForeground
}

/**
 * Reads what has gone out of date again whenever somebody comes back to the screen from another one.
 * A screen that was covered still shows what was true when it was left.
 */
export function useFreshOnReturn(...queryKeys: QueryKey[]): void {
  const isFocused = useIsFocused()
  const refresh = useEffectEvent(() => {
    for (const queryKey of queryKeys) {
      const outdated = { queryKey, type: 'active', stale: true } as const
      void queryClient.refetchQueries(outdated, { cancelRefetch: false })
    }
  })
  useEffect(() => {
    if (isFocused) refresh()
  }, [isFocused])
}
