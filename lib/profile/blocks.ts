import { useMutation, useQuery } from '@tanstack/react-query'
import { Alert } from 'react-native'

import { showFailure } from '@/lib/core/alerts'
import { i18n } from '@/lib/core/i18n'
import { queryClient } from '@/lib/core/queryClient'
import { isDuplicate } from '@/lib/core/refusals'
import { requireMember, useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'
import { invalidatePostLists } from '@/lib/post/postCache'

const blockedKey = (userId: string) => ['i-block', userId]

async function fetchIsBlocked(uid: string, userId: string): Promise<boolean> {
  const { data } = await supabase
    .from('blocked_users')
    .select('blocked_id')
    .match({ blocker_id: uid, blocked_id: userId })
    .limit(1)
    .throwOnError()
  return data.length > 0
}

/** Whether the reader blocks a member; undefined until it is known. */
export function useIsBlocked(userId: string): boolean | undefined {
  const { memberUid } = useGuestMode()
  return useQuery({
    queryKey: blockedKey(userId),
    queryFn: () => fetchIsBlocked(memberUid!, userId),
    enabled: !!memberUid && memberUid !== userId,
  }).data
}

interface Block {
  userId: string
  blocked: boolean
}

async function writeBlock(uid: string, { userId, blocked }: Block): Promise<void> {
  const pair = { blocker_id: uid, blocked_id: userId }
  const { error } = await (blocked
    ? supabase.from('blocked_users').insert(pair)
    : supabase.from('blocked_users').delete().match(pair))
  if (error && !(blocked && isDuplicate(error))) throw error
}

/** Blocks and unblocks members, and tells what came of it. */
export function useBlocking() {
  const { memberUid } = useGuestMode()
  return useMutation({
    mutationFn: async (block: Block) => writeBlock(requireMember(memberUid), block),
    onSuccess: (_, { userId, blocked }) => {
      queryClient.setQueryData(blockedKey(userId), blocked)
      void queryClient.invalidateQueries({ queryKey: ['block-list'] })
      void invalidatePostLists()
      if (blocked)
        Alert.alert(i18n.t('profile:social.blocked'), i18n.t('profile:social.blockedBody'))
      else Alert.alert(i18n.t('profile:social.unblocked'))
    },
    onError: (error) => showFailure(i18n.t('profile:err.actionFailed'), error),
  })
}
