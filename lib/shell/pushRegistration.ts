import * as Notifications from 'expo-notifications'
import { useEffect } from 'react'
import { AppState } from 'react-native'

import { authSessionId } from '@/lib/core/session/authSession'
import { onPushRegistrationLost, registerPushTokenAsync } from '@/lib/core/session/push'
import { useGuestMode, useSessionStore } from '@/lib/core/session/session'

const FIRST_WAIT_MS = 30_000
const LONGEST_WAIT_MS = 30 * 60_000

async function isPermitted(): Promise<boolean> {
  try {
    return (await Notifications.getPermissionsAsync()).granted
  } catch {
    return false
  }
}

/** Keeps this device registered for the member's push notifications. Returns a function to stop. */
export function keepPushRegistered(uid: string): () => void {
  let stopped = false
  let registered = false
  let running = false
  let failures = 0
  let nextAllowedAt = 0
  /** Counts lost registrations. An attempt during which one is lost is repeated. */
  let losses = 0

  async function register(prompt: boolean): Promise<void> {
    if (!prompt) {
      if (!(await isPermitted()) || stopped || Date.now() < nextAllowedAt) return
    }
    const lossesBefore = losses
    const isOvertaken = () => stopped || losses !== lossesBefore
    const token = await registerPushTokenAsync(uid, { prompt })
    if (isOvertaken()) return
    if (token) {
      registered = true
      return
    }
    // A missing permission is no failure: the member may grant it in the settings.
    if (!(await isPermitted()) || isOvertaken()) return
    nextAllowedAt = Date.now() + Math.min(FIRST_WAIT_MS * 2 ** failures, LONGEST_WAIT_MS)
    failures++
  }

  async function attempt(prompt = false): Promise<void> {
    if (stopped || registered || running) return
    running = true
    const lossesBefore = losses
    await register(prompt)
    running = false
    if (losses !== lossesBefore) await attempt()
  }

  void attempt(true)
  const foreground = AppState.addEventListener('change', (state) => {
    if (state === 'active') void attempt()
  })
  const stopListening = onPushRegistrationLost(() => {
    losses++
    registered = false
    failures = 0
    nextAllowedAt = 0
    void attempt()
  })
  return () => {
    stopped = true
    foreground.remove()
    stopListening()
  }
}

export function usePushRegistration(): void {
  const { memberUid } = useGuestMode()
  // A registration ends with its session, which a second sign-in of the same member replaces.
  const sessionId = useSessionStore(({ session }) => authSessionId(session))
  useEffect(() => (memberUid ? keepPushRegistered(memberUid) : undefined), [memberUid, sessionId])
}
