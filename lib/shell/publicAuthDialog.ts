import { create } from 'zustand'

import { setCancelableReturnTo } from '@/lib/shell/returnPath'

/** What a visitor was about to do; each has its own hint in the sign-in dialog. */
export type AuthHint = 'general' | 'like' | 'save' | 'follow' | 'comment' | 'post' | 'message'

interface PublicAuthDialogState {
  intent: { target: string; kind: AuthHint } | null
  /** Asks the visitor to sign in. Afterwards, `target` opens. */
  open: (target: string, kind?: AuthHint) => void
  /** Closes the dialog and forgets the target: the visitor keeps browsing. */
  close: () => void
  /** Closes the dialog after the sign-in, but keeps the target. */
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
