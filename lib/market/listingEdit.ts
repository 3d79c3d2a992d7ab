import { queryOptions, useMutation, useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert } from 'react-native'

import { showFailure, showUnanswered } from '@/lib/core/alerts'
import { i18n } from '@/lib/core/texts/i18n'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { publicUrl } from '@/lib/core/images/imageAddresses'
import { usePhotoPicks } from '@/lib/core/images/photoPicks'
import { isLostReply, removeStored, withUploads } from '@/lib/core/images/uploads'
import { wholeNumber } from '@/lib/core/texts/money'
import { queryClient } from '@/lib/core/queryClient'
import { assertNoNewsReplaced } from '@/lib/core/forms/replacedNews'
import { useReplaceScreen } from '@/lib/core/screens/replaceScreen'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { supabase } from '@/lib/core/backend/supabase'
import {
  legacyHintFor,
  needsOpenedStateForLegacy,
  normalizeDisclosures,
  type ConditionValue,
} from '@/lib/market/condition'
import {
  fmtFieldValue,
  LISTING_MAX_IMAGES,
  listingFieldLabel,
  refreshListing,
  type ListingField,
} from '@/lib/market/listings'

async function fetchEditedListing(id: string, signal: AbortSignal) {
  const { data } = await supabase
    .from('listings')
    .select(
      `id, seller_id, price, negotiable, authenticity, box_condition, opened_state, box_state,
      disclosures, trade_methods, meetup_area, description, moderated_at, custom_name,
      catalog_items(name, brand, series), listing_images(storage_path, sort_order)`,
    )
    .eq('id', id)
    .order('sort_order', { referencedTable: 'listing_images' })
    .abortSignal(signal)
    .single()
    .throwOnError()
  return data
}

/** A listing as its seller finds it in the form. */
export type EditedListing = Awaited<ReturnType<typeof fetchEditedListing>>

const editedListing = (id: string) =>
  queryOptions({
    queryKey: ['listing-edit', id],
    queryFn: ({ signal }) => fetchEditedListing(id, signal),
  })

/** Reads the listing anew for each form: an older copy would bring back an older price. */
export function useEditedListing(id: string) {
  const query = useQuery({ ...editedListing(id), refetchOnMount: 'always' })
  const [isFresh, setFresh] = useState(false)
  if (!isFresh && query.isSuccess && query.isFetchedAfterMount) setFresh(true)
  return { query, listing: isFresh ? query.data : undefined }
}

/** A photo of the form: one from the phone, or one that the listing has already. */
export interface ListingPhoto extends Partial<PickedImage> {
  uri: string
  /** Where it lies in the bucket `listing-images`. */
  storedPath?: string
}

export interface ListingEditForm extends ConditionValue {
  price: string
  negotiable: boolean
  methods: string[]
  area: string | null
  description: string
  photos: readonly ListingPhoto[]
}

export const formOf = (listing: EditedListing): ListingEditForm => ({
  price: String(listing.price),
  negotiable: listing.negotiable,
  authenticity: listing.authenticity,
  openedState: listing.opened_state,
  boxState: listing.box_state,
  disclosures: listing.disclosures,
  methods: listing.trade_methods,
  area: listing.meetup_area,
  description: listing.description ?? '',
  photos: listing.listing_images.map(({ storage_path }) => ({
    uri: publicUrl('listing-images', storage_path),
    storedPath: storage_path,
  })),
})

/** What the form says, in the listing's own columns. */
const valuesOf = (form: ListingEditForm) => ({
  price: wholeNumber(form.price),
  negotiable: form.negotiable,
  authenticity: form.authenticity,
  opened_state: form.openedState,
  box_state: form.boxState,
  disclosures: normalizeDisclosures(form.openedState, form.disclosures),
  trade_methods: form.methods,
  meetup_area: form.methods.includes('meetup') ? form.area : null,
  description: form.description.trim() || null,
})

interface Change {
  field: ListingField
  before: unknown
  after: unknown
}

const sorted = (value: unknown) => (Array.isArray(value) ? [...value].sort() : value)
const isSame = (a: unknown, b: unknown) => JSON.stringify(sorted(a)) === JSON.stringify(sorted(b))

/** The fields in which the form differs from the listing. */
export function listingDiff(listing: EditedListing, form: ListingEditForm): Change[] {
  const before = {
    ...listing,
    disclosures: normalizeDisclosures(listing.opened_state, listing.disclosures),
  }
  const after = valuesOf(form)
  const changes: Change[] = (Object.keys(after) as (keyof typeof after)[])
    .filter((field) => !isSame(before[field], after[field]))
    .map((field) => ({ field, before: before[field], after: after[field] }))
  const stored = listing.listing_images.map((image) => image.storage_path)
  const photos = form.photos.map(({ storedPath }) => storedPath ?? null)
  // Here the order counts.
  if (JSON.stringify(stored) !== JSON.stringify(photos)) {
    changes.push({ field: 'images', before: stored.length, after: photos.length })
  }
  return changes
}

export const canSave = (form: ListingEditForm): boolean =>
  !!wholeNumber(form.price) &&
  form.methods.length > 0 &&
  (!form.methods.includes('meetup') || !!form.area) &&
  form.photos.length > 0

/** Where new photos lie whose save went unanswered, by their address on the phone. */
type UploadedPhotos = Map<string, string>

const pathIn = (uploaded: UploadedPhotos, { storedPath, uri }: ListingPhoto) =>
  storedPath ?? uploaded.get(uri)

/** All that the form says, as another read of the listing would tell it. */
const contentOf = (form: ListingEditForm, uploaded: UploadedPhotos) => ({
  ...valuesOf(form),
  photos: form.photos.map((photo) => pathIn(uploaded, photo)),
})

/** The contents without the photos that one of them lacks: two phones that add photos don't clash. */
function withSharedPhotos<Content extends ReturnType<typeof contentOf>>(contents: Content[]) {
  const isShared = (path?: string) => contents.every(({ photos }) => photos.includes(path))
  return contents.map((content) => ({ ...content, photos: content.photos.filter(isShared) }))
}

/**
 * The form after another read of the listing, which may have been changed on another phone: what the
 * seller changed here stays, and the rest follows.
 */
export function followListing(
  form: ListingEditForm,
  from: EditedListing,
  to: EditedListing,
  uploaded: UploadedPhotos,
): ListingEditForm {
  const before = formOf(from)
  const after = formOf(to)
  const pathOf = (photo: ListingPhoto) => pathIn(uploaded, photo)
  const isIn = (photos: readonly ListingPhoto[], photo: ListingPhoto) =>
    photos.some((other) => pathOf(other) === pathOf(photo))

  const kept = form.photos
    .filter((photo) => !isIn(before.photos, photo) || isIn(after.photos, photo))
    .map((photo) => after.photos.find(({ storedPath }) => storedPath === pathOf(photo)) ?? photo)
  const added = after.photos.filter(
    (photo) => !isIn(before.photos, photo) && !isIn(form.photos, photo),
  )
  const own = Object.entries(form).filter(
    ([field, value]) => !isSame(value, before[field as keyof ListingEditForm]),
  )
  return {
    ...after,
    ...(Object.fromEntries(own) as Partial<ListingEditForm>),
    photos: isSame(form.photos, before.photos) ? after.photos : [...kept, ...added],
  }
}

/** The form's state: what the listing holds, and what the seller makes of it. */
export function useListingEditForm(listing: EditedListing) {
  const [uploaded] = useState((): UploadedPhotos => new Map())
  const [form, setForm] = useState(() => formOf(listing))
  const [known, setKnown] = useState(listing)
  if (listing !== known) {
    setKnown(listing)
    setForm(followListing(form, known, listing, uploaded))
  }
  // What stood in the form by itself, so that the seller may have read it.
  const [seen] = useState((): ReturnType<typeof contentOf>[] => [])
  const noteSeen = useEffectEvent(() => void seen.push(contentOf(form, uploaded)))
  useEffect(() => noteSeen(), [known])
  const { photos } = form
  const picks = usePhotoPicks({
    max: LISTING_MAX_IMAGES,
    current: () => photos,
    add: (picked) => setForm((fields) => ({ ...fields, photos: [...fields.photos, ...picked] })),
  })
  return {
    form,
    change: (changes: Partial<ListingEditForm>) => setForm((fields) => ({ ...fields, ...changes })),
    picks,
    uploaded,
    seen,
  }
}

/**
 * Stores the new photos and the whole listing, then drops the photos that were taken out. After an
 * unanswered save, the next one sends the same photos.
 */
export async function saveListing(
  listing: EditedListing,
  form: ListingEditForm,
  uid: string,
  uploaded: UploadedPhotos,
  onProgress: (text: string) => void,
): Promise<void> {
  const { id } = listing
  const hasNewPhotos = listingDiff(listing, form).some(({ field }) => field === 'images')
  const paths = await withUploads(
    'listing-images',
    uid,
    async ({ upload, sendUntilAnswered, paths: sent }) => {
      const stamp = Date.now()
      const all: string[] = []
      for (const { storedPath, ...photo } of form.photos) {
        let path = storedPath ?? uploaded.get(photo.uri)
        if (!path) {
          const n = sent.length + 1
          onProgress(i18n.t('listing:edit.uploadingNew', { n }))
          path = (await upload(photo, `${stamp}_${n - 1}`)).storage_path
          uploaded.set(photo.uri, path)
        }
        all.push(path)
      }
      onProgress(i18n.t('listing:edit.updating'))
      const values = valuesOf(form)
      await sendUntilAnswered(() =>
        supabase.rpc('update_listing_with_images', {
          p_listing_id: id,
          p_price: values.price,
          p_negotiable: values.negotiable,
          p_authenticity: values.authenticity,
          p_box_condition: null,
          p_opened: null,
          p_trade_methods: values.trade_methods,
          p_meetup_area: values.meetup_area,
          p_description: values.description,
          p_image_paths: hasNewPhotos ? all : null,
          p_opened_state: values.opened_state,
          p_box_state: values.box_state,
          p_disclosures: values.disclosures,
        }),
      )
      return all
    },
    { checkpoint: () => requireMember(uid) },
  ).catch((error: unknown) => {
    if (!isLostReply(error)) uploaded.clear()
    throw error
  })
  const left = listing.listing_images
    .map((image) => image.storage_path)
    .filter((path) => !paths.includes(path))
  await removeStored('listing-images', left)
}

/** Saves what the seller changed, and tells what that was. */
export function useSaveListing(
  listing: EditedListing,
  {
    form,
    uploaded,
    seen,
  }: Pick<ReturnType<typeof useListingEditForm>, 'form' | 'uploaded' | 'seen'>,
) {
  const { id } = listing
  const { t } = useTranslation('listing', { keyPrefix: 'edit' })
  const { memberUid } = useGuestMode()
  const replaceScreen = useReplaceScreen()
  const [progress, setProgress] = useState('')
  const { mutate, isPending } = useMutation({
    mutationFn: async () => {
      const uid = requireMember(memberUid)
      const latest = await queryClient.fetchQuery({ ...editedListing(id), staleTime: 0 })
      const current = followListing(form, listing, latest, uploaded)
      const stored = contentOf(formOf(latest), uploaded)
      const [ours, theirs, ...known] = withSharedPhotos([
        contentOf(current, uploaded),
        stored,
        ...seen,
      ])
      try {
        assertNoNewsReplaced(ours!, known, theirs!)
        await saveListing(latest, current, uid, uploaded, setProgress)
      } finally {
        // What arrived without an answer is no news. By now its new photos have their places.
        seen.push(stored, contentOf(current, uploaded))
      }
      return listingDiff(latest, current)
    },
    onSuccess: (changes) => {
      const summary = changes.map(({ field, before, after }) =>
        t('summaryLine', {
          field: listingFieldLabel(field),
          before: fmtFieldValue(field, before, { whole: true }),
          after: fmtFieldValue(field, after, { whole: true }),
        }),
      )
      Alert.alert(t('updatedTitle'), summary.join('\n'), [{ text: t('updatedOk') }])
      replaceScreen('listings/[id]', { id })
    },
    onError: (error) =>
      isLostReply(error) ? showUnanswered() : showFailure(t('updateFailed'), error),
    onSettled: () => {
      setProgress('')
      // Also after a failure: only the answer may have got lost.
      void refreshListing(id)
      void queryClient.invalidateQueries(editedListing(id))
    },
  })
  return {
    changeCount: listingDiff(listing, form).length,
    isSaving: isPending,
    progress,
    save: () => {
      if (needsOpenedStateForLegacy(legacyHintFor(listing), form.openedState, form.boxState)) {
        Alert.alert(t('needOpenedStateTitle'), t('needOpenedStateBody'))
      } else {
        mutate()
      }
    },
  }
}
