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
import { prefetchOpeningFeed } from '@/lib/feed/feedPaging'

import { reconcileImageCacheOwner } from '@/lib/shell/imageCacheOwner'
import { clearOtpCooldown, loadOtpCooldown } from '@/lib/shell/otpCooldown'
import { fetchOwnProfile, isSecondFactorDue } from '@/lib/shell/ownProfile'
import { clearReturnTo } from '@/lib/shell/returnPath'
import { createSilentRevalidation } from '@/lib/shell/silentRevalidation'

export const START_PATIENCE_MS = 10_000

/**
 * Restores the session and keeps the session store in sync with it: at start, on every auth event,
 * and with background retries after a temporary failure.
 */
export function startSessionBootstrap(onRevalidatingChange: (revalidating: boolean) => void) {
  const store = useSessionStore.getState
  /**
   * Increases with each auth event, and when a bootstrap begins (except a retry) or succeeds. Results
   * of earlier generations are dropped.
   */
  let generation = 0
  /** How many bootstraps have begun. If one was retried meanwhile, only its success counts. */
  let tries = 0
  /** The user found at the start: the first read and the initial auth event may both name them. */
  let lastUserId: string | null | undefined
  /** The member of the last session, even if their profile couldn't be loaded. */
  let memberId = store().session?.user.id
  /** The timeout of the start, after which a retry is offered. */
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

  /**
   * Whether to retry in the background: after a temporary failure, a member stays in the app, and a
   * new one without a profile in the onboarding.
   */
  function canRetryQuietly(session: Session | null, error: unknown): boolean {
    const state = store()
    const userId = session?.user.id
    return (
      userId !== undefined &&
      isTransientError(error) &&
      !(state.loading || state.bootError) &&
      state.session?.user.id === userId &&
      (!state.profile || state.profile.id === userId)
    )
  }

  /** Whether the member is at the second-factor challenge, which retries the profile by itself. */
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

  async function bootstrap(session: Session | null, own = ++generation): Promise<void> {
    const ownTry = ++tries
    memberId = session?.user.id
    const isCurrent = () => own === generation
    try {
      const mfaRequired = await isSecondFactorDue(session)
      if (!isCurrent()) return
      const mayRead = session && !mfaRequired
      if (mayRead) {
        void prefetchOpeningFeed(session.user.id)
        void prefetchFeatureFlags()
      }
      const profile = mayRead ? await fetchOwnProfile() : null
      if (!isCurrent()) return
      generation++
      finish(session, profile, mfaRequired)
    } catch (error) {
      if (isCurrent() && ownTry === tries) fail(session, error)
    }
  }

  async function bootstrapOnce(session: Session | null): Promise<void> {
    const userId = session?.user.id ?? null
    if (userId === lastUserId) return
    lastUserId = userId
    await bootstrap(session)
  }

  /**
   * Reads the stored session. While offline, this fails if the token has expired: that is a
   * temporary failure, not a sign-out.
   */
  async function readSession(take: (session: Session | null) => Promise<void>): Promise<void> {
    const began = generation
    // After a screen has crashed, the app starts again with the member already in it: they stay.
    const offerRetry = () => store().loading && store().setBootError(true)
    // The auth client may try to refresh a token for almost a minute, and a request may hang. A
    // retry is offered before that; if the first try succeeds after all, the member gets in without
    // it.
    clearTimeout(patience)
    patience = setTimeout(offerRetry, START_PATIENCE_MS)
    try {
      const { data, error } = await supabase.auth.getSession()
      if (!isTransientError(error)) return await take(data.session)
    } catch {
      // Treated like a missing network.
    }
    // An auth event may have brought a session meanwhile.
    if (began === generation) offerRetry()
  }

  function forgetMember() {
    generation++
    queryClient.getQueryCache().clear()
    // Mutations stay: their forms wait for them, also if the same member signs in again. Only those
    // that haven't begun are dropped: they would be made in the name of the next member.
    const mutations = queryClient.getMutationCache()
    for (const waiting of mutations.findAll({ predicate: ({ state }) => state.isPaused }))
      mutations.remove(waiting)
    clearReturnTo()
    clearShareHandoff()
    revalidation.stop()
    store().setAuth(null, null)
    store().setBootError(false)
    if (!memberId) return
    void clearAllDrafts(memberId)
    // The notifications on the phone were meant for this member, too.
    void Notifications.dismissAllNotificationsAsync().catch(() => {})
    memberId = undefined
    // Before the profile has loaded, `bindImageCacheOwner` doesn't notice a sign-out, but there may
    // be pictures from earlier runs.
    void reconcileImageCacheOwner()
  }

  /** Stores a refreshed token if its member is loaded; false if a full bootstrap is needed. */
  function takeRefreshedToken(session: Session | null): boolean {
    const { profile, mfaRequired, loading } = store()
    // During a retry, only a full bootstrap ends the loading state.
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
      // Without a session, this may only mean that none could be read: `readSession` decides.
      if (session) setTimeout(() => void bootstrapOnce(session))
      return
    }
    if (event === 'SIGNED_IN') void clearOtpCooldown()
    // A sign-in that began in the browser may end while another member is signed in.
    const isSomebodyElse = !!session && !!memberId && session.user.id !== memberId
    if (event === 'SIGNED_OUT' || isSomebodyElse) forgetMember()
    if (event === 'TOKEN_REFRESHED' && takeRefreshedToken(session)) return
    // The auth client blocks all calls until this handler has returned.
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
      // In the same generation: on a slow line, the response to the first try may come sooner.
      void readSession((session) => bootstrap(session, generation))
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
