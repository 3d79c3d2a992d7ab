import { useIsFocused } from 'expo-router'
import { useSyncExternalStore } from 'react'
import { AppState } from 'react-native'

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
