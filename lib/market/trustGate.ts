import { answerOf } from '@/lib/core/backend/refusals'
import { supabase } from '@/lib/core/backend/supabase'

/** Closes one of the member's own trades to accounts without any record, or opens it again. */
export const setTrustGate = (kind: 'auction' | 'group_order', id: string, restrict: boolean) =>
  answerOf(() =>
    supabase.rpc('set_listing_trust_gate', { p_kind: kind, p_id: id, p_restrict: restrict }),
  )
