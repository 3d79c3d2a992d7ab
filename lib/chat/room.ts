import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'

import type { AvatarKind } from '@/lib/core/avatarLooks'
import { supabase } from '@/lib/core/backend/supabase'
import { refreshInTurn } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session/session'
import type { PersonNames } from '@/lib/core/texts/people'

const CONVERSATION = `
  id, type, name,
  conversation_members(
    user_id, accepted_at,
    profiles!conversation_members_user_id_fkey(username, display_name, avatar_url)
  )
` as const

/** The query key of a conversation. It also matches the longer keys with the id of the reader. */
export const conversationKey = (conversationId: string) => ['conversation', conversationId] as const

/** Null for a conversation that is gone, or that the member may not see. */
async function fetchConversation(id: string) {
  const { data } = await supabase
    .from('conversations')
    .select(CONVERSATION)
    .eq('id', id)
    .maybeSingle()
    .throwOnError()
  return data
}

/** Who wrote a message, as a row shows it. */
export interface Sender {
  profile: PersonNames | null | undefined
  avatarPath: string | null | undefined
  kind: AvatarKind
}

/** The conversation of a room, and who takes part in it; `writerId` wrote the newest message. */
export function useRoom(conversationId: string, writerId: string | undefined) {
  const { t } = useTranslation('chat')
  const uid = useSessionStore((state) => state.session?.user.id)
  const query = useQuery({
    queryKey: [...conversationKey(conversationId), uid],
    queryFn: () => fetchConversation(conversationId),
    enabled: !!uid,
    refetchOnMount: 'always',
    // The room shows no failure of this read, so nobody would tap "Retry" to get its title and names.
    // With the option `retry`, a refetch when the room is opened again would wait for the next attempt.
    refetchInterval: ({ state }) => state.status === 'error' && 5000,
  })
  const { data: conversation } = query
  const members = new Map(
    conversation?.conversation_members.map((member) => [member.user_id, member]),
  )
  const other = conversation?.conversation_members.find(({ user_id }) => user_id !== uid)?.profiles
  const isGroup = conversation?.type === 'group'

  // The writer has joined since the last read, or that read has failed: refetch to get the name. Not
  // during the first read, since a refetch would only wait for the same response.
  const isUnknown = query.isFetchedAfterMount && !!writerId && !members.has(writerId)
  const unknownWriterId = isUnknown ? writerId : undefined
  useEffect(() => {
    if (unknownWriterId) void refreshInTurn(conversationKey(conversationId))
  }, [unknownWriterId, conversationId])
  return {
    uid,
    isGroup,
    /** True if a read since the room was opened shows that the member isn't in the conversation. */
    isGone:
      query.isFetchedAfterMount &&
      conversation !== undefined &&
      !members.get(uid ?? '')?.accepted_at,
    retry: query.refetch,
    title: isGroup
      ? conversation?.name || t('fallback.group')
      : other?.display_name || other?.username || t('fallback.chat'),
    senderOf(userId: string): Sender {
      const profile = members.get(userId)?.profiles
      return {
        profile,
        avatarPath: profile?.avatar_url,
        kind: profile === null ? 'deleted' : 'user',
      }
    },
  }
}

export type Room = ReturnType<typeof useRoom>
