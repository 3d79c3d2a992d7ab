import { create } from 'zustand'

import { setCancelableReturnTo } from '@/lib/shell/returnPath'

/** What a visitor was about to do; each has its own hint in the sign-in dialog. */
export type AuthHint = 'general' | 'like' | 'save' | 'follow' | 'comment' | 'post' | 'message'

interface PublicAuthDialogState {
  intent: { target: string; kind: AuthHint } | null
  /** Asks the visitor to sign in, to land on `target` afterwards. */
  open: (target: string, kind?: AuthHint) => void
  /** The visitor would rather keep browsing. */
  close: () => void
  /** The visitor has signed in: the target stays remembered. */
  handoff: () => void
}

let forgetTarget: (() => void) | undefined

export const usePublicAuthDialogStore = create<PublicAuthDialogState>()((set) => ({
  intent: null,
  open: (target, kind = 'general') => {
    forgetTarget?.()
    forgetTarget = setCancelableReturnTo(target)
    set({ intent: { target, kind } })
  },
  close: () => {
    forgetTarget?.()
    forgetTarget = undefined
    set({ intent: null })
  },
  handoff: () => {
    forgetTarget = undefined
    set({ intent: null })
  },
}))
