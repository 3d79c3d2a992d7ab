import type { QueryData } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import { stamp } from '@/lib/core/clock'
import { i18n } from '@/lib/core/texts/i18n'
import { groupOrderEventsKey } from '@/lib/group-orders/orders'

/** The most entries that are shown. */
const LOG_MAX = 500

const eventRows = (orderId: string, signal: AbortSignal) =>
  supabase
    .from('group_order_events')
    .select(
      'id, action, detail, created_at, profiles!group_order_events_actor_id_fkey(username, display_name)',
    )
    .eq('group_order_id', orderId)
    .order('created_at', { ascending: false })
    .limit(LOG_MAX)
    .abortSignal(signal)

export type GroupOrderEvent = QueryData<ReturnType<typeof eventRows>>[number]

/** The change history of an order, newest first. */
export function useGroupOrderEvents(orderId: string) {
  return useQuery({
    queryKey: groupOrderEventsKey(orderId),
    queryFn: async ({ signal }) => (await eventRows(orderId, signal).throwOnError()).data,
  })
}

/** An event's text for joiners or for the organizer. Components call it through `useLiveText`. */
export function eventText(
  { action, detail }: Pick<GroupOrderEvent, 'action' | 'detail'>,
  reader: 'detail' | 'manage',
): string {
  const time = (name: string) => {
    const at = detail && typeof detail === 'object' && !Array.isArray(detail) ? detail[name] : null
    return (typeof at === 'string' && stamp(at, 'M/D HH:mm')) || '—'
  }
  switch (action) {
    case 'closed':
      return i18n.t(`groupbuy:${reader}.evt.closed`)
    case 'cancelled':
      return i18n.t(`groupbuy:${reader}.evt.cancelled`)
    case 'reopened':
      return i18n.t(`groupbuy:${reader}.evt.reopened`, { time: time('close_at') })
    case 'close_at_changed':
      return i18n.t(`groupbuy:${reader}.evt.closeAtChanged`, {
        before: time('before'),
        after: time('after'),
      })
    case 'joiner_left_group':
      return i18n.t(`groupbuy:${reader}.evt.joinerLeftGroup`)
    default:
      return action
  }
}
