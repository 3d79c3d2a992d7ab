import NetInfo from '@react-native-community/netinfo'
import { CancelledError, focusManager, onlineManager } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { AppState } from 'react-native'

import { queryClient } from '@/lib/core/queryClient'

// Tells TanStack Query whether the phone is online and the app in the foreground.
NetInfo.addEventListener(({ isConnected }) => onlineManager.setOnline(isConnected === true))
AppState.addEventListener('change', (state) => {
  if (state === 'active') repeatStuckReads()
  focusManager.setFocused(state === 'active')
})

/**
 * A read that got stuck when the phone went to sleep fails when it wakes, and with it the refetch on return,
 * which has joined it. So it is made again, unless it was cancelled: its screen was left, or its response would
 * bring back what the member has just changed.
 */
function repeatStuckReads(): void {
  const reads = queryClient.getQueryCache().findAll({ type: 'active', fetchStatus: 'fetching' })
  for (const read of reads) {
    const repeat = () => {
      if (read.state.data !== undefined) return read.onFocus()
      // After several returns, the read is already running again.
      if (read.state.fetchStatus !== 'idle') return
      // Otherwise, the screen would show the failure until the response arrives.
      read.reset()
      read.fetch().catch(() => {})
    }
    read.promise?.catch((error) => error instanceof CancelledError || repeat())
  }
}

/** Until the phone has reported otherwise, the app counts as online. */
export function useIsOffline(): boolean {
  const [isOffline, setIsOffline] = useState(false)
  useEffect(
    () => NetInfo.addEventListener(({ isConnected }) => setIsOffline(isConnected === false)),
    [],
  )
  return isOffline
}
