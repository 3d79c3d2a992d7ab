import { useMutation } from '@tanstack/react-query'
import * as Crypto from 'expo-crypto'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'

import { showFailure } from '@/lib/core/alerts'
import type { CatalogTag } from '@/lib/core/catalogSearch'
import { rawErrorMessage } from '@/lib/core/errors'
import { i18n } from '@/lib/core/i18n'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { isLostReply, withUploads } from '@/lib/core/images/uploads'
import { wholeNumber } from '@/lib/core/money'
import { isDuplicate } from '@/lib/core/refusals'
import { useReplaceScreen } from '@/lib/core/replaceScreen'
import { requireMember, useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'
import { isMarketGateRefusal } from '@/lib/market/eligibility'
import { refreshWanted } from '@/lib/market/wanted'

/** A wanted post as it is typed. */
export interface WantedForm {
  title: string
  product: CatalogTag | null
  budget: string
  negotiable: boolean
  condition: 'new' | 'used' | null
  photo: PickedImage | null
  methods: string[]
  /** Counts only while they can meet. */
  area: string | null
  description: string
}

export const EMPTY_WANTED: WantedForm = {
  title: '',
  product: null,
  budget: '',
  negotiable: false,
  condition: null,
  photo: null,
  methods: ['meetup'],
  area: null,
  description: '',
}

export const canMeet = ({ methods }: Pick<WantedForm, 'methods'>) => methods.includes('meetup')

/** What the form still needs, in one sentence. While drawing: `useLiveText`. */
export function missingInWanted(form: WantedForm, isEligible: boolean): string | null {
  const missing = [
    !form.title.trim() && i18n.t('wanted:create.missing.title'),
    !wholeNumber(form.budget) && i18n.t('wanted:create.missing.budget'),
    !form.methods.length && i18n.t('wanted:create.missing.methods'),
    canMeet(form) && !form.area && i18n.t('wanted:create.missing.area'),
    !isEligible && i18n.t('wanted:create.missing.eligibility'),
  ].filter((text) => text !== false)
  if (!missing.length) return null
  return i18n.t('wanted:create.missingPrefix', { items: missing.join(i18n.t('wanted:listSep')) })
}

async function isStored(id: string): Promise<boolean> {
  const { data } = await supabase.from('wanted_posts').select('id').eq('id', id).throwOnError()
  return data.length > 0
}

/** Publishes the post under an id of its form's own, so that sending it again adds nothing. */
export async function publishWanted(id: string, form: WantedForm, uid: string): Promise<void> {
  try {
    await withUploads('wanted-images', uid, async ({ upload, send }) => {
      const photo = form.photo && (await upload(form.photo, String(Date.now())))
      await send(
        supabase.from('wanted_posts').insert({
          id,
          requester_id: uid,
          catalog_item_id: form.product?.id ?? null,
          title: form.title.trim(),
          description: form.description.trim() || null,
          budget: wholeNumber(form.budget),
          budget_negotiable: form.negotiable,
          condition: form.condition,
          image_path: photo?.storage_path ?? null,
          trade_methods: form.methods,
          meetup_area: canMeet(form) ? form.area : null,
        }),
      )
    })
  } catch (error) {
    // It is there from an attempt of which only the reply was lost.
    const isThere =
      isDuplicate(error) || (isLostReply(error) && (await isStored(id).catch(() => false)))
    if (!isThere) throw error
  }
}

const isTooOften = (error: unknown) => rawErrorMessage(error).includes('太頻繁')

/** Publishes what a form says; then the post takes the form's place. */
export function useNewWanted() {
  const { t } = useTranslation('wanted', { keyPrefix: 'create' })
  const { memberUid } = useGuestMode()
  const replaceScreen = useReplaceScreen()
  const [id] = useState(() => Crypto.randomUUID())
  return useMutation({
    mutationFn: (form: WantedForm) => publishWanted(id, form, requireMember(memberUid)),
    onSuccess: () => {
      refreshWanted(id)
      replaceScreen('wanted/[id]', { id })
    },
    onError: (error) =>
      showFailure(t('failedTitle'), error, [
        [isTooOften, t('tooFrequent')],
        [isMarketGateRefusal, t('needEligibility')],
      ]),
  })
}
