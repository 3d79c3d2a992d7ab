import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert } from 'react-native'

import { showFailure } from '@/lib/core/alerts'
import type { CatalogTag } from '@/lib/core/catalogSearch'
import { i18n } from '@/lib/core/i18n'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { repeatableUploads } from '@/lib/core/images/repeatableUploads'
import { wholeNumber } from '@/lib/core/money'
import { refreshQueries } from '@/lib/core/queryClient'
import { useReplaceScreen } from '@/lib/core/replaceScreen'
import { requireMember, useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'
import { OPEN_AUCTIONS_KEY, OWN_AUCTIONS_KEY } from '@/lib/market/auctionLists'

/** A new auction as it is typed. */
export interface AuctionForm {
  title: string
  product: CatalogTag | null
  scale: string | null
  startPrice: string
  minIncrement: string
  endsAt: Date
  /** Minutes by which a late bid moves the end; 0 for none. */
  extension: number
  methods: string[]
  paymentNote: string
  description: string
  photos: PickedImage[]
  /** Keeps out accounts without any record. */
  restricts: boolean
}

const THREE_DAYS_MS = 72 * 3_600_000

export const emptyAuction = (now: number): AuctionForm => ({
  title: '',
  product: null,
  scale: null,
  startPrice: '',
  minIncrement: '',
  endsAt: new Date(now + THREE_DAYS_MS),
  extension: 5,
  methods: ['bank_transfer'],
  paymentNote: '',
  description: '',
  photos: [],
  restricts: false,
})

/** What the form still needs, in one sentence. While drawing: `useLiveText`. */
export function missingInAuction(form: AuctionForm, now: number): string | null {
  const missing = [
    !form.title.trim() && i18n.t('auction:create.missing.title'),
    !wholeNumber(form.startPrice) && i18n.t('auction:create.missing.startPrice'),
    !wholeNumber(form.minIncrement) && i18n.t('auction:create.missing.minIncrement'),
    !form.methods.length && i18n.t('auction:create.missing.payment'),
    !form.photos.length && i18n.t('auction:create.missing.photo'),
    form.endsAt.getTime() <= now && i18n.t('auction:create.missing.endsAt'),
  ].filter((text) => text !== false)
  if (!missing.length) return null
  return i18n.t('auction:create.missingPrefix', { items: missing.join(i18n.t('auction:listSep')) })
}

/** Uploads the photos of one form and opens its auction, once for however many attempts; its id. */
export function auctionOpener() {
  const submit = repeatableUploads(async (photoPath) => {
    const { data } = await supabase
      .from('auction_images')
      .select('auction_id')
      .eq('storage_path', photoPath)
      .maybeSingle()
      .throwOnError()
    return data?.auction_id ?? null
  })
  return (form: AuctionForm, uid: string, onProgress: (text: string) => void): Promise<string> =>
    submit('auction-images', uid, async ({ upload, send }) => {
      const stamp = Date.now()
      const paths: string[] = []
      for (const [index, photo] of form.photos.entries()) {
        const progress = { i: index + 1, n: form.photos.length }
        onProgress(i18n.t('auction:create.uploading', progress))
        paths.push((await upload(photo, `${stamp}_${index}`)).storage_path)
      }
      onProgress(i18n.t('auction:create.creating'))
      const id = await send(
        supabase.rpc('create_auction_with_images', {
          p_catalog_item_id: form.product?.id ?? null,
          p_title: form.title.trim(),
          p_description: form.description.trim() || null,
          p_start_price: wholeNumber(form.startPrice),
          p_min_increment: wholeNumber(form.minIncrement),
          p_anti_snipe_minutes: form.extension || null,
          p_payment_methods: form.methods,
          p_payment_note: form.paymentNote.trim() || null,
          p_ends_at: form.endsAt.toISOString(),
          p_image_paths: paths,
          p_scale: form.scale,
        }),
      )
      return id!
    })
}

/** Opens an auction from its form, which then gives way to the market. */
export function useNewAuction() {
  const { t } = useTranslation('auction', { keyPrefix: 'create' })
  const { memberUid } = useGuestMode()
  const replaceScreen = useReplaceScreen()
  const [open] = useState(auctionOpener)
  const [progress, setProgress] = useState('')
  const { mutate, isPending } = useMutation({
    mutationFn: async (form: AuctionForm) => {
      const id = await open(form, requireMember(memberUid), setProgress)
      if (!form.restricts) return { isRestricted: true }
      // The auction is open either way.
      const gate = { p_kind: 'auction', p_id: id, p_restrict: true }
      const { error } = await supabase.rpc('set_listing_trust_gate', gate)
      return { isRestricted: !error }
    },
    onSuccess: ({ isRestricted }) => {
      void refreshQueries(OWN_AUCTIONS_KEY, OPEN_AUCTIONS_KEY)
      const note = isRestricted ? '' : `\n${t('gateWarn')}`
      Alert.alert(t('successTitle'), t('successBody') + note)
      replaceScreen('market/index')
    },
    onError: (error) => showFailure(t('failedTitle'), error),
    onSettled: () => setProgress(''),
  })
  return { submit: mutate, isSubmitting: isPending, progress }
}
