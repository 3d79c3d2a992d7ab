import { useEffect, useEffectEvent } from 'react'
import { AppState } from 'react-native'

import {
  backgroundPlaces,
  clearDraft,
  loadDraft,
  saveDraft,
  type DraftKind,
  type DraftOwner,
  type DraftPlace,
  type DraftRecord,
} from '@/lib/core/forms/drafts'
import { isAppInFront } from '@/lib/core/screens/foreground'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

/** The places of the open forms. */
const openForms = new Set<DraftPlace>()

let created = 0

/** Creates the place where a form is kept while the app is in the background. */
export const newBackgroundPlace = (kind: DraftKind): DraftPlace =>
  `${kind}:${Date.now()}_${created++}`

/** How long Android takes at most to close a form after the member's return, in ms. */
const CLOSING_MS = 1000

const reportUnkept = (error: unknown) =>
  reportBackgroundFailure(error, 'form not kept in the background')

/**
 * Keeps a member's form while the app is in the background, where Android may end it, and while
 * `isSent`, since the member may close it then: `findDraft` returns it later. Its photos stay where
 * they are. `read` returns what to keep, or false.
 */
export function useBackgroundDraft(
  place: DraftPlace,
  uid: string | undefined,
  read: () => object | false,
  isSent = false,
): void {
  const update = useEffectEvent((isAway: boolean) => {
    if (!uid) return
    const form = (isAway || isSent) && read()
    void (form ? saveDraft(place, uid, form) : clearDraft(place, uid)).catch(reportUnkept)
  })
  useEffect(() => update(!isAppInFront()), [place, isSent])
  useEffect(() => {
    openForms.add(place)
    let closing: ReturnType<typeof setTimeout>
    const listening = AppState.addEventListener('change', (state) => {
      clearTimeout(closing)
      if (state === 'background') update(true)
      // After a change of the text size or the language, Android closes the form on return.
      if (state === 'active') closing = setTimeout(() => update(false), CLOSING_MS)
    })
    return () => {
      openForms.delete(place)
      clearTimeout(closing)
      listening.remove()
    }
  }, [place])
}

/** A draft with the place where it is stored. */
export interface FoundDraft<Data = unknown> extends DraftRecord<Data> {
  place: DraftPlace
}

/**
 * Returns the draft to offer to a member: a form that Android has ended, or else the saved one.
 * Drafts that can't be read or that aren't `isUsable` count as missing.
 */
export async function findDraft<Data>(
  kind: DraftKind,
  owner: DraftOwner,
  isUsable: (data: Data) => boolean = () => true,
): Promise<FoundDraft<Data> | null> {
  const places = await backgroundPlaces(kind, owner).catch(() => [])
  for (const place of [...places.filter((each) => !openForms.has(each)), kind]) {
    const draft = await loadDraft<Data>(place, owner)
    if (draft && isUsable(draft.data)) return { place, ...draft }
  }
  return null
}
