import { useEffect, useRef } from 'react'

import {
  identifyUser,
  initAnalytics,
  resetAnalytics,
  setAnalyticsConsent,
} from '@/lib/core/analytics'
import { useGuestMode, useSessionStore } from '@/lib/core/session/session'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

const RETRY_WAITS_MS = [1000, 4000]

/** Starts the analytics for a member, with retries. Returns a function that cancels them. */
function startAnalytics(memberUid: string): () => void {
  let cancelled = false
  let timer: ReturnType<typeof setTimeout> | undefined

  async function attempt(tries: number) {
    const started = initAnalytics()
    identifyUser(memberUid)
    if ((await started) === 'ready' || cancelled) return
    const pause = RETRY_WAITS_MS[tries]
    if (pause !== undefined) {
      timer = setTimeout(() => void attempt(tries + 1), pause)
      return
    }
    setAnalyticsConsent(false)
    reportBackgroundFailure('analytics init exhausted after 3 attempts', 'analytics bounded retry')
  }

  void attempt(0)
  return () => {
    cancelled = true
    clearTimeout(timer)
  }
}

/** Analytics run only for members who have agreed to the terms. */
export function useAnalyticsConsent(): void {
  const { memberUid } = useGuestMode()
  const hasAgreed = useSessionStore((state) => !!state.profile?.tos_agreed_at)
  const identified = useRef<string>(undefined)

  useEffect(() => {
    if (memberUid && hasAgreed) {
      setAnalyticsConsent(true)
      identified.current = memberUid
      return startAnalytics(memberUid)
    }
    setAnalyticsConsent(false)
    if (!memberUid && identified.current) {
      resetAnalytics()
      identified.current = undefined
    }
  }, [memberUid, hasAgreed])
}
