import { useMutation } from '@tanstack/react-query'
import { Alert } from 'react-native'

import { confirmAction, showFailure } from '@/lib/core/alerts'
import { i18n } from '@/lib/core/i18n'
import { supabase } from '@/lib/core/supabase'
import { refreshGroupOrder, type GroupOrderRecord } from '@/lib/group-orders/orders'

interface OrderEdit {
  description: string
  expectedDelivery: string
  closeAt: Date
}

/** What the organizer does with an order; each step reads the order again, refused or not. */
export function useManageOrder({ id, restrict_untrusted }: GroupOrderRecord) {
  /** The buttons stay off until the new state shows. */
  const onSettled = () => refreshGroupOrder(id)
  const tell = (step: 'closeDone' | 'cancelDone' | 'reopenDone') =>
    Alert.alert(i18n.t(`groupbuy:manage.${step}.title`), i18n.t(`groupbuy:manage.${step}.message`))

  const edit = useMutation({
    mutationFn: async ({ description, expectedDelivery, closeAt }: OrderEdit) => {
      await supabase
        .rpc('update_group_order', {
          p_order: id,
          p_description: description.trim() || null,
          p_expected_delivery: expectedDelivery.trim() || null,
          p_close_at: closeAt.toISOString(),
        })
        .throwOnError()
    },
    onError: (error) => showFailure(i18n.t('groupbuy:manage.updateFailTitle'), error),
    onSettled,
  })
  const close = useMutation({
    mutationFn: async () => {
      await supabase.rpc('close_group_order', { p_order: id }).throwOnError()
    },
    onSuccess: () => tell('closeDone'),
    onError: (error) => showFailure(i18n.t('groupbuy:manage.closeDone.failTitle'), error),
    onSettled,
  })
  const cancel = useMutation({
    mutationFn: async () => {
      await supabase.rpc('cancel_group_order', { p_order: id }).throwOnError()
    },
    onSuccess: () => tell('cancelDone'),
    onError: (error) => showFailure(i18n.t('groupbuy:manage.cancelDone.failTitle'), error),
    onSettled,
  })
  const reopen = useMutation({
    mutationFn: async (closeAt: Date) => {
      await supabase
        .rpc('reopen_group_order', { p_order: id, p_close_at: closeAt.toISOString() })
        .throwOnError()
    },
    onSuccess: () => tell('reopenDone'),
    onError: (error) => showFailure(i18n.t('groupbuy:manage.reopenDone.failTitle'), error),
    onSettled,
  })
  const switchGate = useMutation({
    mutationFn: async () => {
      await supabase
        .rpc('set_listing_trust_gate', {
          p_kind: 'group_order',
          p_id: id,
          p_restrict: !restrict_untrusted,
        })
        .throwOnError()
    },
    onError: (error) => showFailure(i18n.t('groupbuy:manage.updateFailTitle'), error),
    onSettled,
  })

  const askToClose = () =>
    confirmAction({
      title: i18n.t('groupbuy:manage.confirmClose.title'),
      message: i18n.t('groupbuy:manage.confirmClose.message'),
      confirmText: i18n.t('groupbuy:manage.confirmClose.action'),
      onConfirm: () => close.mutate(),
    })
  const askToCancel = (onCancelled: () => void) =>
    confirmAction({
      title: i18n.t('groupbuy:manage.confirmCancel.title'),
      message: i18n.t('groupbuy:manage.confirmCancel.message'),
      cancelText: i18n.t('groupbuy:manage.confirmCancel.keep'),
      confirmText: i18n.t('groupbuy:manage.confirmCancel.action'),
      destructive: true,
      onConfirm: () => cancel.mutate(undefined, { onSuccess: onCancelled }),
    })

  return { edit, close, cancel, reopen, switchGate, askToClose, askToCancel }
}
