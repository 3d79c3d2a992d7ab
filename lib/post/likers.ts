import { useQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import { getGuestMode, useGuestMode } from '@/lib/core/session/session'

/** The most likes that are listed. */
export const LIKERS_MAX = 100

async function fetchLikers(postId: string, signal: AbortSignal) {
  if (!getGuestMode().isMemberReady) throw new Error('Member session required')
  const { data } = await supabase
    .from('post_likes')
    .select(
      'user_id, created_at, profiles!post_likes_user_id_fkey(username, display_name, avatar_url)',
    )
    .eq('post_id', postId)
    .order('created_at', { ascending: false })
    .limit(LIKERS_MAX)
    .abortSignal(signal)
    .throwOnError()
  return data
}

/** The members who like a post, newest like first. */
export function useLikers(postId: string) {
  const { isMemberReady } = useGuestMode()
  return useQuery({
    queryKey: ['post-likers', postId],
    queryFn: ({ signal }) => fetchLikers(postId, signal),
    enabled: isMemberReady,
  })
}
