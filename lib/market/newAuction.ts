import { useMutation } from '@tanstack/react-query'
import { useTranslation } from 'react-i18next'
import { Alert } from 'react-native'

import { supabase } from '@/lib/core/backend/supabase'
import type { CatalogTag } from '@/lib/core/categories/catalogSearch'
import { showSendingFailure, type CallOf, type FormKind } from '@/lib/core/forms/formSender'
import { useKeptForm, type FormState } from '@/lib/core/forms/keptForm'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { refreshQueries } from '@/lib/core/queryClient'
import { useReplaceScreen } from '@/lib/core/screens/replaceScreen'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { succeeds } from '@/lib/core/succeeds'
import { i18n } from '@/lib/core/texts/i18n'
import { parsePositiveInteger } from '@/lib/core/texts/money'
import { OPEN_AUCTIONS_KEY, OWN_AUCTIONS_KEY } from '@/lib/market/auctionLists'
import { setTrustGate } from '@/lib/market/trustGate'

export const TEXT_MAX = { title: 120, paymentNote: 500, description: 2000 }

/** Minutes by which a late bid extends an auction. */
export const ANTI_SNIPE_OPTIONS = [0, 3, 5, 10] as const

export const AUCTION_MAX_IMAGES = 6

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
  /** Keeps out new accounts without a review. */
  restrictUntrusted: boolean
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
  restrictUntrusted: false,
})

/** What the form still needs, in one sentence. Components call it through `useLiveText`. */
export function missingInAuction(form: AuctionForm, now: number): string | null {
  const missing = [
    !form.title.trim() && i18n.t('auction:create.missing.title'),
    !parsePositiveInteger(form.startPrice) && i18n.t('auction:create.missing.startPrice'),
    !parsePositiveInteger(form.minIncrement) && i18n.t('auction:create.missing.minIncrement'),
    !form.methods.length && i18n.t('auction:create.missing.payment'),
    !form.photos.length && i18n.t('auction:create.missing.photo'),
    form.endsAt.getTime() <= now && i18n.t('auction:create.missing.endsAt'),
  ].filter((text) => text !== false)
  if (!missing.length) return null
  return i18n.t('auction:create.missingPrefix', { items: missing.join(i18n.t('auction:listSep')) })
}

/** How `formSender` opens an auction from the form. The result is the auction's id. */
export const AUCTION: FormKind<AuctionForm, CallOf<'create_auction_with_images'>, string> = {
  bucket: 'auction-images',
  async prepare(form, upload, onProgress) {
    const stamp = Date.now()
    const paths: string[] = []
    for (const [index, photo] of form.photos.entries()) {
      const progress = { i: index + 1, n: form.photos.length }
      onProgress(i18n.t('auction:create.uploading', progress))
      paths.push((await upload(photo, `${stamp}_${index}`)).storage_path)
    }
    onProgress(i18n.t('auction:create.creating'))
    return {
      p_catalog_item_id: form.product?.id ?? null,
      p_title: form.title.trim(),
      p_description: form.description.trim() || null,
      p_start_price: parsePositiveInteger(form.startPrice),
      p_min_increment: parsePositiveInteger(form.minIncrement),
      p_anti_snipe_minutes: form.extension || null,
      p_payment_methods: form.methods,
      p_payment_note: form.paymentNote.trim() || null,
      p_ends_at: form.endsAt.toISOString(),
      p_image_paths: paths,
      p_scale: form.scale,
    }
  },
  store: (auction) => supabase.rpc('create_auction_with_images', auction),
}

/** Opens an auction from its form, then replaces the form by the market. */
export function useNewAuction(state: FormState<AuctionForm>) {
  const { t } = useTranslation('auction', { keyPrefix: 'create' })
  const { memberUid } = useGuestMode()
  const replaceScreen = useReplaceScreen()
  const { send, unanswered, mutationKey, ...sender } = useKeptForm('auction', AUCTION, state)
  const { mutate } = useMutation({
    mutationKey,
    mutationFn: async (form: AuctionForm) => {
      const id = await send(form, requireMember(memberUid))
      // The auction is open even if this second call fails.
      return !form.restrictUntrusted || succeeds(setTrustGate('auction', id, true))
    },
    onSuccess: (isAsWanted) => {
      const note = isAsWanted ? '' : `\n${t('gateWarn')}`
      Alert.alert(t('successTitle'), t('successBody') + note)
      replaceScreen('market/index')
    },
    onError: (error) => showSendingFailure(t('failedTitle'), error),
    onSettled: () => void refreshQueries(OWN_AUCTIONS_KEY, OPEN_AUCTIONS_KEY),
  })
  return { submit: mutate, isUnanswered: !!unanswered, ...sender }
}
