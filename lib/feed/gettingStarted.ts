/*
 * Decides whether a member sees the getting-started checklist, from two queries: follows and
 * active posts counted by the backend, and a flag in the device's storage.
 * `useGettingStartedVisibility` runs both for the same uid and hands their results to the pure
 * `checklistVisibility`. Without a uid, both queries stay disabled. The dismissal setter updates
 * its cached value itself, while a follow needs a call of `invalidateFollowingProgress`.
 */
import AsyncStorage from '@react-native-async-storage/async-storage'
import { useQuery, useQueryClient, type QueryClient } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import { useSessionStore } from '@/lib/core/session/session'
import { postLists } from '@/lib/post/postCache'

/** Accounts to follow and posts to publish until the checklist is done. */
export const FOLLOW_TARGET = 3
const POST_TARGET = 1

export interface OnboardingProgress {
  following: number
  posts: number
}

export const hasFollowedEnough = ({ following }: OnboardingProgress) => following >= FOLLOW_TARGET
export const hasPosted = ({ posts }: OnboardingProgress) => posts >= POST_TARGET

export const gettingStartedDismissKey = (uid: string) => `gettingStarted:dismissed:v2:${uid}`

async function fetchProgress(uid: string, signal: AbortSignal): Promise<OnboardingProgress> {
  // With `head`, the response carries the exact count but no rows.
  const counted = { count: 'exact', head: true } as const
  const [follows, posts] = await Promise.all([
    supabase
      .from('follows')
      .select('followee_id', counted)
      .eq('follower_id', uid)
      .abortSignal(signal),
    supabase
      .from('posts')
      .select('id', counted)
      .eq('author_id', uid)
      .eq('status', 'active')
      .abortSignal(signal),
  ])
  // The Supabase client returns errors instead of throwing them. Without this throw, a failed
  // count would pass as 0 and the query as successful.
  const error = follows.error ?? posts.error
  if (error) throw error
  return { following: follows.count ?? 0, posts: posts.count ?? 0 }
}

export function useOnboardingProgress(uid: string | undefined) {
  return useQuery({
    queryKey: postLists.firstSteps(uid),
    queryFn: ({ signal }) => fetchProgress(uid!, signal),
    enabled: !!uid,
    staleTime: 60_000,
  })
}

/** Call it after a member has followed or unfollowed somebody. */
export async function invalidateFollowingProgress(cache: QueryClient, uid: string): Promise<void> {
  await Promise.all(
    [postLists.firstSteps(uid), postLists.memberStats(uid), postLists.feed('following')].map(
      (queryKey) => cache.invalidateQueries({ queryKey }),
    ),
  )
}

/**
 * Whether a member closed the checklist on this device; null until that is known, true if it can't
 * be read.
 */
export function useGettingStartedDismissal(uid: string | undefined) {
  const cache = useQueryClient()
  const queryKey = ['getting-started-dismissal', uid]
  const { data, isError } = useQuery({
    queryKey,
    // A missing key reads as null, so a member who never closed the checklist gets false, as with
    // a stored '0'.
    queryFn: async () => (await AsyncStorage.getItem(gettingStartedDismissKey(uid!))) === '1',
    enabled: !!uid,
    staleTime: Infinity,
    // The device's own storage also works offline.
    networkMode: 'always',
  })

  async function setDismissed(dismissed: boolean): Promise<void> {
    if (!uid) return
    // Storage comes first: if the write fails, this rejects and the cached value stays as it was.
    await AsyncStorage.setItem(gettingStartedDismissKey(uid), dismissed ? '1' : '0')
    cache.setQueryData(queryKey, dismissed)
  }
  // With `||` instead of `??`, a stored false would turn into null, and the checklist would stay
  // pending for good.
  return { dismissed: isError || (data ?? null), setDismissed }
}

/** `none` is for readers who are no members (yet). */
export type ChecklistVisibility = 'none' | 'pending' | 'visible' | 'hidden'

export function checklistVisibility(
  dismissed: boolean | null,
  progress: OnboardingProgress | undefined,
  progressFailed: boolean,
): Exclude<ChecklistVisibility, 'none'> {
  if (dismissed === null) return 'pending'
  if (dismissed) return 'hidden'
  // Comes before the failure, since a refetch that fails keeps the earlier data. 3 follows and 1
  // post hide the checklist; 3 and 0 still show it.
  if (progress) return hasFollowedEnough(progress) && hasPosted(progress) ? 'hidden' : 'visible'
  return progressFailed ? 'hidden' : 'pending'
}

export function useGettingStartedVisibility(isMemberReady: boolean): ChecklistVisibility {
  const signedInUid = useSessionStore((state) => state.session?.user.id)
  // A session alone is not enough: until the member is ready, the missing uid keeps both queries
  // from running.
  const uid = isMemberReady ? signedInUid : undefined
  const { dismissed } = useGettingStartedDismissal(uid)
  const { data, isError } = useOnboardingProgress(uid)
  return isMemberReady ? checklistVisibility(dismissed, data, isError) : 'none'
}
