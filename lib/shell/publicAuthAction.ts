import type { Href } from 'expo-router'

import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { isMemberReady, useSessionStore } from '@/lib/core/session/session'

import { dueSignInStep } from '@/lib/shell/gating'
import { usePublicAuthDialogStore, type AuthHint } from '@/lib/shell/publicAuthDialog'
import { setReturnTo } from '@/lib/shell/returnPath'

/**
 * Returns a function for everything that only members may do. For a ready member, it runs `action`,
 * or opens `target` without one. Everybody else signs in first and then gets to `target`.
 */
export function usePublicAuthAction() {
  const push = useGuardedPush()
  return (target = '/(tabs)', action?: () => void, kind: AuthHint = 'general'): void => {
    const state = useSessionStore.getState()
    if (state.loading) return
    if (isMemberReady(state)) {
      if (action) action()
      else push(target as Href)
    } else if (state.session) {
      setReturnTo(target)
      const step = dueSignInStep(state)
      push((step ? `/(auth)/${step}` : target) as Href)
    } else {
      usePublicAuthDialogStore.getState().open(target, kind)
    }
  }
}
