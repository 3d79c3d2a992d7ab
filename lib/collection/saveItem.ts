import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'

import type { CatalogModel } from '@/lib/core/catalogSearch'
import { queryClient } from '@/lib/core/queryClient'
import { assertNoNewsReplaced } from '@/lib/core/replacedNews'
import { isTransientError } from '@/lib/core/transient'
import { uploadCollectionPhoto, type PickedCover } from '@/lib/collection/covers'
import {
  changedFields,
  collectionFormPatch,
  collectionSaveError,
  fieldsOfItem,
  type CollectionFormValues,
} from '@/lib/collection/itemForm'
import {
  collectionStatsKey,
  refreshCollection,
  showItem,
  showItemChange,
} from '@/lib/collection/itemReads'
import {
  assertNoWantedDuplicate,
  createCollectionItem,
  getCollectionItem,
  updateCollectionItem,
  type CollectionItemPatch,
  type CollectionItemRecord,
  type CollectionPhotoRecord,
} from '@/lib/collection/items'
import { isCollectionOwner, useOwnCollection } from '@/lib/collection/ownCollection'

interface ItemDraft {
  form: CollectionFormValues
  photos: CollectionPhotoRecord[]
  /** Takes the place of the photos. */
  cover: PickedCover | null
}

/** Saves a new item, or the changes of one that is there. */
export function useSaveItem(
  uid: string,
  current: CollectionItemRecord | undefined,
  catalog: CatalogModel | null,
  onSaved: (id: string) => void,
) {
  const asOwner = useOwnCollection(uid)
  // As the form began with it: it may have been read again since.
  const [item] = useState(current)
  const [sent, setSent] = useState<Partial<CollectionItemPatch>>({})
  const [known] = useState<Partial<CollectionItemPatch>[]>(() => (item ? [fieldsOfItem(item)] : []))
  const [error, setError] = useState('')
  const [uploaded, setUploaded] = useState<{ cover: PickedCover; photo: CollectionPhotoRecord }>()

  const { mutate, isPending } = useMutation({
    mutationFn: ({ form, photos, cover }: ItemDraft) =>
      asOwner(async (operation) => {
        const { client } = operation
        const patch = collectionFormPatch(form, photos)
        if (item?.status !== 'wanted') {
          const product = item ? item.catalog_items : catalog
          await assertNoWantedDuplicate(uid, product?.id, form.status, item?.id, client)
        }
        if (cover) {
          // After a failed attempt, the picture is there already.
          const photo =
            uploaded?.cover === cover
              ? uploaded.photo
              : await uploadCollectionPhoto(uid, cover, operation)
          setUploaded({ cover, photo })
          patch.photos = [photo]
        }
        if (!item) {
          const id = await createCollectionItem(catalog?.id ?? null, patch, client)
          void refreshCollection(uid)
          return id
        }
        const changes = changedFields(item, patch, sent)
        if (Object.keys(changes).length) {
          const stored = await getCollectionItem(item.id, client)
          await showItem(uid, item.id, stored)
          assertNoNewsReplaced(changes, known, fieldsOfItem(stored))
          known.push(changes)
          setSent(changes)
          await updateCollectionItem(item.id, changes, client)
          await showItemChange(stored, changes)
          void queryClient.invalidateQueries({ queryKey: collectionStatsKey(uid) })
        }
        return item.id
      }),
    onMutate: () => setError(''),
    onSuccess: (id) => onSaved(id),
    onError: (failure) => {
      if (!isCollectionOwner(uid)) return
      setError(collectionSaveError(failure, !item))
      // It may be there nevertheless, and the member is told to look.
      if (isTransientError(failure)) void refreshCollection(uid)
    },
  })
  return { save: mutate, isSaving: isPending, error, setError }
}
