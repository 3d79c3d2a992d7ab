import NetInfo from '@react-native-community/netinfo'
import { focusManager, onlineManager } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { AppState } from 'react-native'

import { queryClient } from '@/lib/core/queryClient'

// Tells TanStack Query whether the phone is online and the app in the foreground.
NetInfo.addEventListener(({ isConnected }) => onlineManager.setOnline(isConnected === true))
let changedAt = Date.now()
AppState.addEventListener('change', (state) => {
  // After the clock was set back, all cached data would look fresh for hours.
  if (Date.now() < changedAt) void queryClient.invalidateQueries({ refetchType: 'none' })
  changedAt = Date.now()
  focusManager.setFocused(state === 'active')
})

/** Until the phone has reported otherwise, the app counts as online. */
export function useIsOffline(): boolean {
  const [isOffline, setIsOffline] = useState(false)
  useEffect(
    () => NetInfo.addEventListener(({ isConnected }) => setIsOffline(isConnected === false)),
    [],
  )
  return isOffline
}
