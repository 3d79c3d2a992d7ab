import { useQuery } from '@tanstack/react-query'

import { useFeatureFlag } from '@/lib/core/backend/featureFlags'
import { supabase } from '@/lib/core/backend/supabase'
import { useGuestMode } from '@/lib/core/session/session'
import { rawErrorMessage } from '@/lib/core/texts/errors'
import { postLists } from '@/lib/post/postCache'

export const MARKET_MIN_POSTS = 1
export const MARKET_MIN_LIKES = 5

async function fetchEligibility(uid: string, signal: AbortSignal) {
  const [posts, likes] = await Promise.all([
    supabase
      .from('posts')
      .select('id', { count: 'exact', head: true })
      .eq('author_id', uid)
      .eq('status', 'active')
      .abortSignal(signal)
      .throwOnError(),
    supabase.rpc('get_received_likes', { p_user: uid }).abortSignal(signal).throwOnError(),
  ])
  const postCount = posts.count ?? 0
  const likeCount = Number(likes.data ?? 0)
  const eligible = postCount >= MARKET_MIN_POSTS && likeCount >= MARKET_MIN_LIKES
  return { postCount, likeCount, eligible }
}

/**
 * How far the member is from trading, while new accounts may not; null when nothing is known to stand
 * in the way. The backend decides again.
 */
export function useMarketGate() {
  const isGated = useFeatureFlag('market_post_gate')
  const { memberUid } = useGuestMode()
  const { data } = useQuery({
    queryKey: postLists.marketGate(memberUid),
    queryFn: ({ signal }) => fetchEligibility(memberUid!, signal),
    enabled: isGated && !!memberUid,
  })
  return isGated && data && !data.eligible ? data : null
}

/** Whether the backend refused somebody who may not trade yet. */
export const isMarketGateRefusal = (error: unknown): boolean =>
  /row-level security|policy|meets_market/i.test(rawErrorMessage(error))
