import { useEffect, useEffectEvent, useRef } from 'react'
import { AppState, type AppStateStatus } from 'react-native'

import {
  clearDraft,
  draftKey,
  loadDraft,
  putDraft,
  saveDraft,
  type DraftKind,
  type DraftOwner,
  type DraftRecord,
} from '@/lib/core/forms/drafts'
import { inOrder } from '@/lib/core/inOrder'
import { useIsMounted } from '@/lib/core/isMounted'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

/** What a draft holds besides the form if the member hasn't saved it. */
export interface UnsavedDraft {
  isUnsaved?: boolean
  /** The draft whose place it takes. */
  saved?: DraftRecord | null
}

/** Deletes a draft that the member hasn't saved, and puts back the one whose place it took. */
export const endUnsavedDraft = (kind: DraftKind, owner: DraftOwner, { saved }: UnsavedDraft) =>
  saved ? putDraft(kind, owner, saved) : clearDraft(kind, owner)

/**
 * Keeps a member's form as a draft while the app is in the background, where Android may end it.
 * The photos stay where they are. A draft that exists already is put back when the member returns.
 * `read` receives it, and returns what to keep, or false if there is nothing to keep or if the form
 * is stored otherwise.
 */
export function useBackgroundDraft(
  kind: DraftKind,
  uid: string | undefined,
  read: (draft: DraftRecord | null) => object | false,
): void {
  const isOpen = useIsMounted()
  /** When the app went to the background, while this form is a draft. */
  const keptSince = useRef<number>(null)
  const follow = useEffectEvent(async (state: AppStateStatus) => {
    if (!uid) return
    const now = Date.now()
    await inOrder(draftKey(kind, uid), async () => {
      const draft = await loadDraft<UnsavedDraft>(kind, uid, true)
      const form = state === 'background' && !keptSince.current && read(draft)
      if (form) {
        await saveDraft(kind, uid, { ...form, isUnsaved: true, saved: draft })
        keptSince.current = now
      }
      // After a change of the text size or the language, Android closes the form on return.
      if (state !== 'active' || !keptSince.current || !isOpen()) return
      // An older draft is another form: this one was published in the background.
      if (draft?.data.isUnsaved && draft.savedAt >= keptSince.current) {
        await endUnsavedDraft(kind, uid, draft.data)
      }
      keptSince.current = null
    })
  })
  useEffect(() => {
    const listening = AppState.addEventListener('change', (state) => {
      void follow(state).catch((error) =>
        reportBackgroundFailure(error, 'form not kept in the background'),
      )
    })
    return () => listening.remove()
  }, [])
}
