import { useEffect, useEffectEvent, useRef } from 'react'
import { AppState, type AppStateStatus } from 'react-native'

import {
  clearDraft,
  draftKey,
  loadDraft,
  saveDraft,
  type DraftKind,
  type DraftRecord,
} from '@/lib/core/forms/drafts'
import { inOrder } from '@/lib/core/inOrder'
import { useIsMounted } from '@/lib/core/isMounted'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

/**
 * Keeps a member's form as a draft while the app is in the background, where Android may end it.
 * The photos stay where they are, and a draft that exists already stays as it is. `read` returns
 * what to keep, or false if there is nothing to keep or if the form is being stored otherwise.
 * `onKept` receives the new draft.
 */
export function useBackgroundDraft(
  kind: DraftKind,
  uid: string | undefined,
  read: () => object | false,
  onKept?: (record: DraftRecord) => void,
): void {
  const isOpen = useIsMounted()
  const isKept = useRef(false)
  const follow = useEffectEvent(async (state: AppStateStatus) => {
    if (!uid) return
    const form = state === 'background' && read()
    await inOrder(draftKey(kind, uid), async () => {
      const draft = await loadDraft<{ isUnsaved?: boolean }>(kind, uid, true)
      if (form && !draft) {
        const record = await saveDraft(kind, uid, { ...form, isUnsaved: true })
        isKept.current = true
        onKept?.(record)
      }
      // After a change of the text size or the language, Android closes the form on return.
      if (state === 'active' && isKept.current && draft?.data.isUnsaved && isOpen()) {
        await clearDraft(kind, uid)
      }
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
