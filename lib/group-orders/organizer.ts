import { useMutation, useQuery } from '@tanstack/react-query'
import { useNavigation } from 'expo-router'
import { useEffect } from 'react'

import { isBlocked, openDm } from '@/lib/chat/directMessages'
import { groupOrderShareUrl } from '@/lib/core/addresses'
import { showFailure } from '@/lib/core/alerts'
import { supabase } from '@/lib/core/backend/supabase'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { groupOrderStatsKey, type GroupOrderRecord } from '@/lib/group-orders/orders'

/** Records that the member viewed an order, once per visit. */
export function useViewLog(orderId: string): void {
  const { memberUid } = useGuestMode()
  useEffect(() => {
    if (memberUid) void supabase.rpc('log_group_order_view', { p_order: orderId }).then(() => {})
  }, [orderId, memberUid])
}

/** The numbers of viewers, inquiries and joiners of an order, for its organizer only. */
export function useGroupOrderStats(orderId: string) {
  return useQuery({
    queryKey: groupOrderStatsKey(orderId),
    queryFn: async ({ signal }) => {
      const { data } = await supabase
        .rpc('get_group_order_stats', { p_order: orderId })
        .abortSignal(signal)
        .throwOnError()
      return data[0] ?? null
    },
  })
}

/** The share of viewers who joined, as a whole percentage. */
export const joinRate = ({ joiners, viewers }: { joiners: number; viewers: number }): string =>
  viewers > 0 ? `${Math.round((joiners / viewers) * 100)}%` : '—'

/** Opens the chat with the organizer, with a draft of a question about the order. */
export function useAskOrganizer(order: Pick<GroupOrderRecord, 'id' | 'title' | 'organizer_id'>) {
  const { memberUid } = useGuestMode()
  const push = useGuardedPush()
  const navigation = useNavigation()
  return useMutation({
    mutationFn: async () => {
      requireMember(memberUid)
      void supabase.rpc('log_group_order_inquiry', { p_order: order.id }).then(() => {})
      return openDm(order.organizer_id!)
    },
    onSuccess: (id) => {
      if (!navigation.isFocused()) return
      const draft = i18n.t('groupbuy:detail.inquire.draft', {
        title: order.title,
        url: groupOrderShareUrl(order.id),
      })
      push({ pathname: '/messages/[id]', params: { id, draft } })
    },
    onError: (error) =>
      showFailure(i18n.t('groupbuy:detail.inquire.failTitle'), error, [
        [isBlocked, i18n.t('groupbuy:detail.inquire.blocked')],
      ]),
  })
}
