import { useMutation, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Alert } from 'react-native'

import { showFailure } from '@/lib/core/alerts'
import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { reportBackgroundFailure } from '@/lib/core/errors'
import { i18n } from '@/lib/core/i18n'
import { repeatableUploads } from '@/lib/core/images/repeatableUploads'
import { wholeNumber } from '@/lib/core/money'
import { requireMember, useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'
import type { OrderForm } from '@/lib/group-orders/orderForm'
import { refreshOrderLists } from '@/lib/group-orders/orders'

/** Whether the member may open group orders; the backend decides again when one is opened. */
export function useMayOpen() {
  const { memberUid } = useGuestMode()
  return useQuery({
    queryKey: ['can-open-group-order', memberUid],
    queryFn: async ({ signal }) => {
      const { data } = await supabase
        .rpc('can_open_group_order', { p_uid: memberUid! })
        .abortSignal(signal)
        .throwOnError()
      return data === true
    },
    enabled: !!memberUid,
  })
}

/** The chat groups that the member belongs to. */
export function useOwnGroups() {
  const { memberUid } = useGuestMode()
  return useQuery({
    queryKey: ['my-accepted-groups', memberUid],
    queryFn: async ({ signal }) => {
      const { data } = await supabase
        .from('conversations')
        .select('id, name, conversation_members!inner(user_id, accepted_at)')
        .eq('type', 'group')
        .eq('conversation_members.user_id', memberUid!)
        .not('conversation_members.accepted_at', 'is', null)
        .abortSignal(signal)
        .throwOnError()
      return data.map(({ id, name }) => ({ id, name }))
    },
    enabled: !!memberUid,
  })
}

const orNull = (text: string) => text.trim() || null

/** The order that a photo belongs to. */
async function findByPhoto(path: string): Promise<string | null> {
  const { data } = await supabase
    .from('group_order_images')
    .select('group_order_id')
    .eq('storage_path', path)
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data?.group_order_id ?? null
}

/** For one open form: uploads the photos and opens the order, once for however many attempts. */
export function orderOpener() {
  const withPhotos = repeatableUploads(findByPhoto)
  return (form: OrderForm, uid: string, onProgress: (text: string) => void): Promise<string> =>
    withPhotos('group-order-images', uid, async ({ upload, send }) => {
      const stamp = Date.now()
      const items = []
      for (const [i, item] of form.items.entries()) {
        onProgress(i18n.t('groupbuy:new.progress.itemImage', { i: i + 1, n: form.items.length }))
        const { storage_path } = await upload(item.image!, `${stamp}_${i}`)
        items.push({
          title: item.title.trim(),
          unit_price: wholeNumber(item.price.trim()),
          catalog_item_id: item.cat?.id ?? null,
          max_qty: wholeNumber(item.maxQty.trim()),
          per_person_limit: wholeNumber(item.perPersonLimit.trim()),
          image_path: storage_path,
        })
      }
      const overview: string[] = []
      for (const [j, photo] of form.descImages.entries()) {
        const n = form.descImages.length
        onProgress(i18n.t('groupbuy:new.progress.descImage', { i: j + 1, n }))
        overview.push((await upload(photo, `${stamp}_desc_${j}`)).storage_path)
      }
      onProgress(i18n.t('groupbuy:new.progress.creating'))
      const id = await send(
        supabase.rpc('create_group_order_with_items', {
          p_title: form.title.trim(),
          p_description: orNull(form.desc),
          p_payment_methods: form.methods,
          p_payment_note: orNull(form.payNote),
          p_close_at: form.closeAtISO,
          p_expected_delivery: orNull(form.delivery),
          p_visibility: form.vis,
          p_group_id: form.vis === 'group' ? form.groupId : null,
          p_invitee_ids: form.vis === 'private' ? form.invitees : null,
          p_items: items,
          p_description_image_paths: overview,
          p_scale: form.orderScale,
          p_max_qty: wholeNumber(form.maxQty.trim()),
        }),
      )
      return id!
    })
}

/** Keeps accounts without any record out; the order is open either way. */
async function restrictJoiners(id: string): Promise<boolean> {
  const { error } = await supabase.rpc('set_listing_trust_gate', {
    p_kind: 'group_order',
    p_id: id,
    p_restrict: true,
  })
  return !error
}

interface OpeningSteps {
  /** Called at the start; its answer tidies up once the order is open. */
  beginSending: () => () => Promise<void>
  /** Leaves the form. */
  leave: () => void
}

/** Opens an order from its form, once for however many taps. */
export function useOpenGroupOrder({ beginSending, leave }: OpeningSteps) {
  const { memberUid } = useGuestMode()
  const [openOrder] = useState(orderOpener)
  const [progress, setProgress] = useState('')
  const opening = useMutation({
    mutationFn: async (form: OrderForm) => {
      const uid = requireMember(memberUid)
      const tidyUp = beginSending()
      const id = await openOrder(form, uid, setProgress)
      const isRestricted = !form.restrictUntrusted || (await restrictJoiners(id))
      await tidyUp()
      return { form, isRestricted }
    },
    onSuccess: ({ form, isRestricted }) => {
      track(AnalyticsEvents.groupOrderCreated, {
        item_count: form.items.length,
        visibility: form.vis,
      })
      void refreshOrderLists()
      const note = isRestricted ? '' : `\n${i18n.t('groupbuy:new.gateWarn')}`
      Alert.alert(
        i18n.t('groupbuy:new.success.title'),
        i18n.t('groupbuy:new.success.message') + note,
      )
      leave()
    },
    onError: (error) => {
      reportBackgroundFailure(error, 'publish group order failed')
      showFailure(i18n.t('groupbuy:new.failTitle'), error)
    },
    onSettled: () => setProgress(''),
  })
  return { progress, isPending: opening.isPending, open: opening.mutate }
}
