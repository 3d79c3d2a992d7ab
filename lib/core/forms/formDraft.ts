import { useMutation } from '@tanstack/react-query'
import { router, useNavigation } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'
import { Alert } from 'react-native'

import {
  filterAliveImageUris,
  gcDraftImages,
  persistDraftImage,
} from '@/lib/core/forms/draftImages'
import { clearDraft, loadDraft, saveDraft, type DraftKind } from '@/lib/core/forms/drafts'
import { useLatestRef } from '@/lib/core/latestRef'
import { goBackOrHome } from '@/lib/core/screens/goBackOrHome'
import { useSessionStore } from '@/lib/core/session/session'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'
import { toast } from '@/lib/core/toast'

interface DraftedForm<Data extends object> {
  /** The form as it stands. */
  read: () => Data
  /** Fills the form. Drafts of older versions may lack what the form has now. */
  apply: (data: Partial<Data>) => void
  /** The data with another address for each photo, or without the photo where `change` gives null. */
  mapPhotos: <Part extends Partial<Data>>(
    data: Part,
    change: (uri: string) => string | null,
  ) => Part
  texts: {
    found: { title: string; body: string; resume: string; discard: string }
    saved: string
    photosLost: (count: number) => { title: string; body: string }
  }
}

function photosOf<Data extends object>(form: DraftedForm<Data>, data: Partial<Data>): string[] {
  const uris: string[] = []
  form.mapPhotos(data, (uri) => {
    uris.push(uri)
    return uri
  })
  return uris
}

/**
 * Keeps a form on the device when the member asks for it, photos included, and offers it again when
 * the form opens. Each member has a draft of their own.
 */
export function useFormDraft<Data extends object>(kind: DraftKind, form: DraftedForm<Data>) {
  const owner = useSessionStore((state) => state.session?.user.id) ?? 'anon'
  const latest = useLatestRef({ owner, form })
  const navigation = useNavigation()

  const discard = () => {
    void clearDraft(kind, owner).catch(() => {})
    gcDraftImages(kind, owner, [])
  }

  function resume(data: Partial<Data>) {
    const photos = photosOf(form, data)
    const alive = filterAliveImageUris(photos)
    latest.current.form.apply(form.mapPhotos(data, (uri) => (alive.has(uri) ? uri : null)))
    const lost = photos.filter((uri) => !alive.has(uri)).length
    if (!lost) return
    const { title, body } = form.texts.photosLost(lost)
    Alert.alert(title, body)
  }

  const offer = useEffectEvent((data: Partial<Data>) => {
    const { title, body, resume: goOn, discard: drop } = form.texts.found
    // Not to be closed by a tap beside it: "discard" is its cancel button.
    Alert.alert(title, body, [
      { text: drop, style: 'cancel', onPress: discard },
      { text: goOn, onPress: () => owner === latest.current.owner && resume(data) },
    ])
  })
  useEffect(() => {
    let isCurrent = true
    void loadDraft<Partial<Data>>(kind, owner).then((draft) => {
      if (isCurrent && draft) offer(draft.data)
    })
    return () => {
      isCurrent = false
    }
  }, [kind, owner])

  const saving = useMutation({
    mutationFn: async () => {
      const data = form.read()
      const copies = new Map(
        await Promise.all(
          photosOf(form, data).map(
            async (uri) => [uri, await persistDraftImage(kind, owner, uri)] as const,
          ),
        ),
      )
      const stored = form.mapPhotos(data, (uri) => copies.get(uri) ?? uri)
      await saveDraft(kind, owner, stored)
      gcDraftImages(kind, owner, [...copies.values()])
    },
    onSuccess: () => toast(form.texts.saved, 'success'),
  })

  return {
    isSaving: saving.isPending,
    /** Stores the form and leaves the screen. */
    saveAndLeave: () =>
      saving.mutate(undefined, {
        onSuccess: () => {
          if (navigation.isFocused()) goBackOrHome(router)
        },
      }),
    /**
     * To be called when the form is sent; its answer removes the draft that was there by then, once
     * the form has arrived. What was saved meanwhile stays.
     */
    beginSending: () => {
      const before = loadDraft(kind, owner)
      return async () => {
        try {
          const sent = await before
          const stored = await loadDraft(kind, owner)
          if (stored?.savedAt !== sent?.savedAt) return
          await clearDraft(kind, owner)
          gcDraftImages(kind, owner, [])
        } catch (error) {
          reportBackgroundFailure(error, `${kind} draft stays after sending`)
        }
      }
    },
  }
}
