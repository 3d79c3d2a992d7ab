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

/** A post that is offered to other platforms, and what became of it so far. */
interface CrossPostSheetState {
  /** Tells one showing from the next, even of the same post. */
  showing: number
  payload: CrossPostPayload
  surface: CrossPostSurface
  tried: readonly CrossPostTarget[]
  status: { message: string; kind: ToastType } | null
  busy: boolean
}

let showings = 0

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
  const fresh = { showing: ++showings, tried: [], status: null, busy: false }
  useCrossPostSheet.setState({ shown: { ...fresh, payload, surface } })
  track(AnalyticsEvents.crossPostSheetShown, { surface })
}

export const closeCrossPostSheet = (): void => useCrossPostSheet.setState({ shown: null })

/** The member closes the sheet. */
export function dismissCrossPostSheet(): void {
  const shown = getShown()
  if (shown && !shown.tried.length) {
    track(AnalyticsEvents.crossPostSheetDismissed, { surface: shown.surface })
  }
  closeCrossPostSheet()
}

/** Takes the post to one of the platforms, one at a time; the sheet stays open for the next. */
export async function crossPostFromSheet(target: CrossPostTarget): Promise<void> {
  const before = getShown()
  if (!before || before.busy) return
  const update = (change: Partial<CrossPostSheetState>) => {
    const shown = getShown()
    // What comes late belongs to a post that is no longer shown.
    if (shown?.showing === before.showing) {
      useCrossPostSheet.setState({ shown: { ...shown, ...change } })
    }
  }
  const { payload, surface, tried, status } = before
  update({ busy: true, status: null, tried: [...new Set([...tried, target])] })
  const hasRun = await runCrossPostAction(target, payload, surface, {
    notify: (message, kind) => update({ status: { message, kind } }),
  })
  // Refused while another one was on its way, it leaves no trace.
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
