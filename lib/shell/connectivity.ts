import NetInfo from '@react-native-community/netinfo'
import { focusManager, onlineManager } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { AppState } from 'react-native'

// Tells TanStack Query whether the phone is online and the app in the foreground.
NetInfo.addEventListener(({ isConnected }) => onlineManager.setOnline(isConnected === true))
AppState.addEventListener('change', (state) => focusManager.setFocused(state === 'active'))

/** Until the phone has reported otherwise, the app counts as online. */
export function useIsOffline(): boolean {
  const [isOffline, setIsOffline] = useState(false)
  useEffect(
    () => NetInfo.addEventListener(({ isConnected }) => setIsOffline(isConnected === false)),
    [],
  )
  return isOffline
}
