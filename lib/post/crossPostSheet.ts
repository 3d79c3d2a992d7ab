import AsyncStorage from '@react-native-async-storage/async-storage'
import { useEffect, useRef, useState } from 'react'
import { create } from 'zustand'

import { AnalyticsEvents, track } from '@/lib/core/analytics'
import type { ToastType } from '@/lib/core/toast'
import {
  runCrossPostAction,
  type CrossPostPayload,
  type CrossPostSurface,
  type CrossPostTarget,
} from '@/lib/post/crossPost'

/** The post that the sheet offers to share, and what the member has tried so far. */
interface CrossPostSheetState {
  /** Counts the openings of the sheet, to tell them apart even for the same post. */
  openingId: number
  payload: CrossPostPayload
  surface: CrossPostSurface
  tried: readonly CrossPostTarget[]
  status: { message: string; kind: ToastType } | null
  busy: boolean
}

let openings = 0

/** What the sheet shows; null while it is closed. */
export const useCrossPostSheet = create<{ shown: CrossPostSheetState | null }>(() => ({
  shown: null,
}))

const getShown = () => useCrossPostSheet.getState().shown

export function openCrossPostSheet(payload: CrossPostPayload, surface: CrossPostSurface): void {
  const shown = getShown()
  if (shown?.payload.postId === payload.postId && shown.surface === surface) {
    return useCrossPostSheet.setState({ shown: { ...shown, payload } })
  }
  const fresh = { openingId: ++openings, tried: [], status: null, busy: false }
  useCrossPostSheet.setState({ shown: { ...fresh, payload, surface } })
  track(AnalyticsEvents.crossPostSheetShown, { surface })
}

export const closeCrossPostSheet = (): void => useCrossPostSheet.setState({ shown: null })

/** Closes the sheet for the member. Reports to analytics if they have tried no platform. */
export function dismissCrossPostSheet(): void {
  const shown = getShown()
  if (shown && !shown.tried.length) {
    track(AnalyticsEvents.crossPostSheetDismissed, { surface: shown.surface })
  }
  closeCrossPostSheet()
}

/** Shares the post to one platform at a time. The sheet stays open for the next one. */
export async function crossPostFromSheet(target: CrossPostTarget): Promise<void> {
  const before = getShown()
  if (!before || before.busy) return
  const update = (change: Partial<CrossPostSheetState>) => {
    const shown = getShown()
    // A late result belongs to an earlier opening of the sheet.
    if (shown?.openingId === before.openingId) {
      useCrossPostSheet.setState({ shown: { ...shown, ...change } })
    }
  }
  const { payload, surface, tried, status } = before
  update({ busy: true, status: null, tried: [...new Set([...tried, target])] })
  const hasRun = await runCrossPostAction(target, payload, surface, {
    notify: (message, kind) => update({ status: { message, kind } }),
  })
  // An action that was refused, since another one was running, doesn't count as tried.
  update(hasRun ? { busy: false } : { busy: false, tried, status })
}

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
        // The setting stays off if it can't be read.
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
