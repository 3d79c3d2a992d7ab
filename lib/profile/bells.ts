import { useInfiniteQuery, useMutation, useQuery } from '@tanstack/react-query'

import { showFailure } from '@/lib/core/alerts'
import { supabase } from '@/lib/core/backend/supabase'
import { keyset, type Cursor } from '@/lib/core/lists/keyset'
import { patchRows, queryClient } from '@/lib/core/queryClient'
import { requireMember, useGuestMode } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { ownMarkSetter } from '@/lib/post/ownMarks'
import type { MemberRow } from '@/lib/profile/memberSearch'

/** What a bell notifies of: the new posts of a member, or those of a category. */
type Target = 'profile' | 'category'

const writeBell =
  (target_type: Target) => (target_id: string, subscriber_id: string, isOn: boolean) => {
    const bell = { subscriber_id, target_type, target_id }
    return isOn
      ? supabase.from('subscriptions').insert(bell)
      : supabase.from('subscriptions').delete().match(bell)
  }

// A member's bell ---------------------------------------------------------------------------------

const bellKey = (userId: string) => ['sub-profile', userId]
const LIST = ['sub-profiles-list']

async function fetchBell(uid: string, userId: string): Promise<boolean> {
  const { data } = await supabase
    .from('subscriptions')
    .select('id')
    .match({ subscriber_id: uid, target_type: 'profile', target_id: userId })
    .limit(1)
    .throwOnError()
  return data.length > 0
}

const setBell = ownMarkSetter({
  write: writeBell('profile'),
  read: (userId, uid) => fetchBell(uid, userId),
  readsOf: (userId) => [bellKey(userId)],
  show: (userId, isOn) => queryClient.setQueryData(bellKey(userId), isOn),
})

/** Whether the reader is notified of a member's new posts, and the function that toggles that. */
export function useBell(userId: string) {
  const { memberUid } = useGuestMode()
  const { data: isOn = false } = useQuery({
    queryKey: bellKey(userId),
    queryFn: () => fetchBell(memberUid!, userId),
    enabled: !!memberUid && memberUid !== userId,
  })
  const { mutate } = useMutation({
    mutationFn: async (wanted: boolean) => setBell(userId, requireMember(memberUid), wanted),
    onSuccess: () => void queryClient.invalidateQueries({ queryKey: LIST }),
    onError: (error) => showFailure(i18n.t('profile:err.actionFailed'), error),
  })
  return { isOn, toggleBell: () => mutate(!queryClient.getQueryData(bellKey(userId))) }
}

// The members whose bell is on --------------------------------------------------------------------

const PAGES = keyset('created_at', 'target_id', 20)

/** Reads the members separately: `target_id` has no foreign key, since it may be a category. */
async function fetchBellPage(uid: string, cursor: Cursor | null) {
  const rows = supabase
    .from('subscriptions')
    .select('target_id, created_at')
    .match({ subscriber_id: uid, target_type: 'profile' })
  const { data: bells } = await PAGES.page(rows, cursor).throwOnError()
  const ids = bells.map(({ target_id }) => target_id)
  const { data: members } = ids.length
    ? await supabase
        .from('profiles')
        .select('id, username, display_name, avatar_url')
        .in('id', ids)
        .throwOnError()
    : { data: [] as MemberRow[] }
  return {
    members: ids.flatMap((id) => members.find((member) => member.id === id) ?? []),
    nextCursor: PAGES.next(bells),
  }
}

/** The members whose bell is on, the latest bell first. */
export function useBellList(isOpen: boolean) {
  const { memberUid } = useGuestMode()
  const query = useInfiniteQuery({
    queryKey: [...LIST, memberUid],
    queryFn: ({ pageParam }) => fetchBellPage(memberUid!, pageParam),
    initialPageParam: null as Cursor | null,
    getNextPageParam: (page) => page.nextCursor,
    select: ({ pages }) => pages.flatMap(({ members }) => members),
    enabled: isOpen && !!memberUid,
  })
  const { mutate: switchOff } = useMutation({
    mutationFn: async (userId: string) => {
      await setBell(userId, requireMember(memberUid), false)
      // No refetch, so that the other rows keep their place.
      patchRows(LIST, (row) => (row.id === userId ? null : row))
    },
    onError: (error) => showFailure(i18n.t('profile:err.unsubscribeFailed'), error),
  })
  return { query, switchOff }
}

// Categories --------------------------------------------------------------------------------------

const CATEGORIES = ['sub-categories']

async function fetchCategoryBells(uid: string): Promise<string[]> {
  const { data } = await supabase
    .from('subscriptions')
    .select('target_id')
    .match({ subscriber_id: uid, target_type: 'category' })
    .throwOnError()
  return data.map(({ target_id }) => target_id)
}

const setCategoryBell = ownMarkSetter({
  write: writeBell('category'),
  read: async (code, uid) => (await fetchCategoryBells(uid)).includes(code),
  readsOf: () => [CATEGORIES],
  show: (code, isOn) =>
    queryClient.setQueryData<string[]>(CATEGORIES, (codes) => {
      if (!codes || codes.includes(code) === isOn) return codes
      return isOn ? [...codes, code] : codes.filter((other) => other !== code)
    }),
})

/** The categories whose bell is on, and the function that toggles one. */
export function useCategoryBells(isOpen: boolean) {
  const { memberUid } = useGuestMode()
  const query = useQuery({
    queryKey: CATEGORIES,
    queryFn: () => fetchCategoryBells(memberUid!),
    enabled: isOpen && !!memberUid,
  })
  const { mutate } = useMutation({
    mutationFn: async ({ code, isOn }: { code: string; isOn: boolean }) =>
      setCategoryBell(code, requireMember(memberUid), isOn),
    onError: (error) => showFailure(i18n.t('profile:err.actionFailed'), error),
  })
  return {
    query,
    toggleCategory(code: string) {
      const codes = queryClient.getQueryData<string[]>(CATEGORIES)
      if (codes) mutate({ code, isOn: !codes.includes(code) })
    },
  }
}
