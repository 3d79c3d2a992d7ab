import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'

import { supabase } from '@/lib/core/supabase'
import { invalidateFollowingProgress } from '@/lib/feed/gettingStarted'

const SUGGESTIONS = 12
const ALREADY_FOLLOWED = '23505'

async function fetchMostFollowed(signal: AbortSignal) {
  const { data } = await supabase
    .rpc('get_follower_leaderboard', { p_limit: SUGGESTIONS, p_window: 'all' })
    .abortSignal(signal)
    .throwOnError()
  return data ?? []
}
export type SuggestedAccount = Awaited<ReturnType<typeof fetchMostFollowed>>[number]

/** The most-followed members, without the reader. */
export function useSuggestedAccounts(uid: string | undefined) {
  const { data, isLoading } = useQuery({
    queryKey: ['suggested-follows'],
    queryFn: ({ signal }) => fetchMostFollowed(signal),
    staleTime: 5 * 60_000,
  })
  return { accounts: (data ?? []).filter((account) => account.id !== uid), isLoading }
}

export type FollowState = 'following' | 'followed'

/** Follows accounts from a list that stays as it is, and remembers which. */
export function useFollowAccounts(uid: string | undefined) {
  const cache = useQueryClient()
  const [states, setStates] = useState<Record<string, FollowState | undefined>>({})
  const setState = (id: string, state?: FollowState) =>
    setStates((known) => ({ ...known, [id]: state }))

  async function follow(id: string): Promise<void> {
    if (!uid || states[id]) return
    setState(id, 'following')
    const { error } = await supabase.from('follows').insert({ follower_id: uid, followee_id: id })
    const isFollowed = !error || error.code === ALREADY_FOLLOWED
    setState(id, isFollowed ? 'followed' : undefined)
    if (isFollowed) void invalidateFollowingProgress(cache, uid)
  }
  return { states, follow }
}
