import type { AuthChangeEvent, Session } from '@supabase/supabase-js'
import * as Notifications from 'expo-notifications'
import { useEffect, useRef, useState } from 'react'
import { AppState } from 'react-native'

import { clearShareHandoff } from '@/lib/compose/shareHandoff'
import { prefetchFeatureFlags } from '@/lib/core/backend/featureFlags'
import { supabase } from '@/lib/core/backend/supabase'
import { isTransientError } from '@/lib/core/backend/transient'
import { clearAllDrafts } from '@/lib/core/forms/drafts'
import { queryClient } from '@/lib/core/queryClient'
import { sessionNeedsSecondFactor } from '@/lib/core/session/authSession'
import { useSessionStore } from '@/lib/core/session/session'
import { isAalRequiredError } from '@/lib/core/texts/errors'
import { readOpeningFeed } from '@/lib/feed/feedPaging'

import { reconcileImageCacheOwner } from '@/lib/shell/imageCacheOwner'
import { clearOtpCooldown, loadOtpCooldown } from '@/lib/shell/otpCooldown'
import { fetchOwnProfile, isSecondFactorDue } from '@/lib/shell/ownProfile'
import { clearReturnTo } from '@/lib/shell/returnPath'
import { createSilentRevalidation } from '@/lib/shell/silentRevalidation'

export const START_PATIENCE_MS = 10_000

/**
 * Restores the session and keeps the session store true to it: at start, on every auth event,
 * and quietly again after a failure that may pass.
 */
export function startSessionBootstrap(onRevalidatingChange: (revalidating: boolean) => void) {
  const store = useSessionStore.getState
  /** Counts up; what began under an older number drops its outcome. */
  let generation = 0
  /** The start-up read and the initial auth event would otherwise both load the same user. */
  let lastUserId: string | null | undefined
  /** Whose session was read last, also when their profile could not be loaded. */
  let memberId: string | undefined
  /** Until somebody is let in; when it runs out, a retry is offered. */
  let patience: ReturnType<typeof setTimeout> | undefined

  const revalidation = createSilentRevalidation({
    attempt: async (isWanted) => {
      const { data, error } = await supabase.auth.getSession()
      if (isWanted() && !isTransientError(error)) await bootstrap(data.session)
    },
    onFailure: () => store().setBootError(true),
    onPendingChange: onRevalidatingChange,
  })

  function finish(...auth: Parameters<ReturnType<typeof store>['setAuth']>) {
    clearTimeout(patience)
    revalidation.stop()
    store().setAuth(...auth)
    store().setBootError(false)
    store().setLoading(false)
  }

  /** Somebody who is already inside stays there through a failure that may pass. */
  function canRetryQuietly(session: Session | null, error: unknown): boolean {
    const state = store()
    const userId = session?.user.id
    return (
      userId !== undefined &&
      isTransientError(error) &&
      !(state.loading || state.bootError) &&
      state.session?.user.id === userId &&
      state.profile?.id === userId
    )
  }

  /** The challenge has a retry of its own, for a profile that fails after an accepted code. */
  function isAtChallenge(session: Session | null): boolean {
    const state = store()
    return state.mfaRequired && !state.loading && state.session?.user.id === session?.user.id
  }

  function fail(session: Session | null, error: unknown) {
    if (session && isAalRequiredError(error)) return finish(session, null, true)
    if (isAtChallenge(session)) return
    if (canRetryQuietly(session, error)) return revalidation.start()
    revalidation.stop()
    store().setBootError(true)
  }

  async function bootstrap(session: Session | null): Promise<void> {
    const own = ++generation
    memberId = session?.user.id
    const isCurrent = () => own === generation
    try {
      const mfaRequired = await isSecondFactorDue(session)
      if (!isCurrent()) return
      const mayRead = session && !mfaRequired
      if (mayRead) {
        const userId = session.user.id
        void readOpeningFeed(userId, () => memberId === userId)
        void prefetchFeatureFlags()
      }
      const profile = mayRead ? await fetchOwnProfile() : null
      if (isCurrent()) finish(session, profile, mfaRequired)
    } catch (error) {
      if (isCurrent()) fail(session, error)
    }
  }

  async function bootstrapOnce(session: Session | null): Promise<void> {
    const userId = session?.user.id ?? null
    if (userId === lastUserId) return
    lastUserId = userId
    await bootstrap(session)
  }

  /**
   * Without a network, a session whose token has expired cannot be read: that is a failure to
   * try again, not a member who has signed out.
   */
  async function readSession(take: (session: Session | null) => Promise<void>): Promise<void> {
    const began = generation
    // The auth client tries to refresh a token for most of a minute, and a request may never be
    // answered. Whoever succeeds after all gets in without a press on Retry.
    clearTimeout(patience)
    patience = setTimeout(() => store().setBootError(true), START_PATIENCE_MS)
    try {
      const { data, error } = await supabase.auth.getSession()
      if (!isTransientError(error)) return await take(data.session)
    } catch {
      // Nothing could be read, as without a network.
    }
    // An auth event may have brought a session meanwhile.
    if (began === generation) store().setBootError(true)
  }

  function forgetMember() {
    generation++
    // Not what is on its way: its form waits for it, also if the same member signs in again.
    queryClient.getQueryCache().clear()
    clearReturnTo()
    clearShareHandoff()
    revalidation.stop()
    store().setAuth(null, null)
    store().setBootError(false)
    if (!memberId) return
    void clearAllDrafts(memberId)
    // What the phone still shows was meant for them, too.
    void Notifications.dismissAllNotificationsAsync().catch(() => {})
    memberId = undefined
    // Before their profile was loaded, the member has pictures here from earlier runs only.
    void reconcileImageCacheOwner()
  }

  /** A new token for the member who is already loaded; false when it is somebody else's. */
  function takeRefreshedToken(session: Session | null): boolean {
    const { profile, mfaRequired, loading } = store()
    // During a retry, only a whole bootstrap ends the loading.
    if (!session || loading || !(mfaRequired || profile?.id === session.user.id)) return false
    generation++
    if (mfaRequired || !sessionNeedsSecondFactor(session)) {
      store().setAuth(session, profile, mfaRequired)
    } else {
      revalidation.stop()
      store().setAuth(session, null, true)
      store().setBootError(false)
    }
    return true
  }

  function handleAuthEvent(event: AuthChangeEvent, session: Session | null) {
    if (event === 'INITIAL_SESSION') {
      // Without a session it may only mean that none could be read: the read at start decides.
      if (session) setTimeout(() => void bootstrapOnce(session))
      return
    }
    if (event === 'SIGNED_IN') void clearOtpCooldown()
    // A sign-in that was begun in the browser may end while somebody else is in.
    const isSomebodyElse = !!session && !!memberId && session.user.id !== memberId
    if (event === 'SIGNED_OUT' || isSomebodyElse) forgetMember()
    if (event === 'TOKEN_REFRESHED' && takeRefreshedToken(session)) return
    // The auth client answers no calls until this handler has returned.
    setTimeout(() => void bootstrap(session))
  }

  const foreground = AppState.addEventListener('change', (state) => {
    if (state === 'active') revalidation.hurry()
  })
  void readSession(bootstrapOnce)
  // Removes a countdown that has run out.
  void loadOtpCooldown()
  const { data: authEvents } = supabase.auth.onAuthStateChange(handleAuthEvent)

  return {
    retry() {
      store().setBootError(false)
      store().setLoading(true)
      void readSession(bootstrap)
    },
    stop() {
      generation++
      clearTimeout(patience)
      authEvents.subscription.unsubscribe()
      revalidation.dispose()
      foreground.remove()
    },
  }
}

export function useSessionBootstrap() {
  const [revalidating, setRevalidating] = useState(false)
  const bootstrap = useRef<ReturnType<typeof startSessionBootstrap>>(undefined)
  useEffect(() => {
    const started = startSessionBootstrap(setRevalidating)
    bootstrap.current = started
    return started.stop
  }, [])
  return { revalidating, retry: () => bootstrap.current?.retry() }
}
