import AsyncStorage from '@react-native-async-storage/async-storage'
import { useEffect, useRef, useState } from 'react'
import { create } from 'zustand'

import { AnalyticsEvents, track } from '@/lib/core/analytics'
import type { CrossPostPayload, CrossPostSurface } from '@/lib/post/crossPost'

interface CrossPostSheetState {
  payload: CrossPostPayload
  surface: CrossPostSurface
}

/** The post that the sheet offers to other platforms; null while it is closed. */
export const useCrossPostSheet = create<{ shown: CrossPostSheetState | null }>(() => ({
  shown: null,
}))

export const openCrossPostSheet = (payload: CrossPostPayload, surface: CrossPostSurface): void =>
  useCrossPostSheet.setState({ shown: { payload, surface } })

export const closeCrossPostSheet = (): void => useCrossPostSheet.setState({ shown: null })

const crossPostAfterPublishKey = (uid: string) => `crossPost.afterPublish:${uid}`

/** Whether the sheet opens by itself after the member has published, and the switch for it. */
export function useCrossPostAfterPublish(
  uid: string | undefined,
): [isOn: boolean, set: (on: boolean) => void] {
  const [held, setHeld] = useState({ uid, on: false })
  const chosenHere = useRef(new Set<string>())

  useEffect(() => {
    if (!uid) return
    let current = true
    AsyncStorage.getItem(crossPostAfterPublishKey(uid)).then(
      (stored) => {
        if (current && stored === '1' && !chosenHere.current.has(uid)) setHeld({ uid, on: true })
      },
      () => {
        // Unread, it stays off.
      },
    )
    return () => {
      current = false
    }
  }, [uid])

  const set = (on: boolean) => {
    if (!uid) return
    chosenHere.current.add(uid)
    setHeld({ uid, on })
    track(AnalyticsEvents.crossPostAfterPublishChanged, { enabled: on })
    AsyncStorage.setItem(crossPostAfterPublishKey(uid), on ? '1' : '0').catch(() => {
      // The choice holds until the app closes.
    })
  }
  return [!!uid && held.uid === uid && held.on, set]
}
