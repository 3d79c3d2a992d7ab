import * as Crypto from 'expo-crypto'

import { chatKey, INBOX_KEY } from '@/lib/chat/inbox'
import { rawErrorMessage } from '@/lib/core/errors'
import { queryClient } from '@/lib/core/queryClient'
import { isDuplicate } from '@/lib/core/refusals'
import { requireMember } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'

/** The one conversation with another member, opened when there is none yet. */
export async function openDm(memberId: string): Promise<string> {
  const { data } = await supabase.rpc('create_dm', { p_other: memberId }).throwOnError()
  return data
}

/** The member's conversation with the official account. */
export async function openOfficialDm(): Promise<string> {
  const { data } = await supabase.rpc('open_official_dm').throwOnError()
  return data
}

/** Whether a conversation was refused because one of the two blocks the other. */
export const isBlocked = (error: unknown): boolean => /blocked/i.test(rawErrorMessage(error))

/** A message that shows as the card of what it names. */
type Card = { body: string } & (
  { post_id: string } | { listing_id: string } | { auction_id: string } | { wanted_id: string }
)

/**
 * Writes a card into a conversation as the member who asked for it. With `once`, a card of the same
 * thing that this member sent there before is enough; with `orPlain`, it goes without its card when
 * the backend doesn't take that.
 */
export async function sendCard(
  conversationId: string,
  memberUid: string | undefined,
  card: Card,
  { once = false, orPlain = false } = {},
): Promise<void> {
  const uid = requireMember(memberUid)
  const { body, ...subject } = card
  if (once) {
    const { data } = await supabase
      .from('chat_messages')
      .select('id')
      .match({ conversation_id: conversationId, sender_id: uid, ...subject })
      .limit(1)
      .throwOnError()
    if (data.length) return
  }
  const message = {
    conversation_id: conversationId,
    sender_id: uid,
    // The phone may repeat the call by itself when the line drops.
    send_key: Crypto.randomUUID(),
    body,
  }
  let { error } = await supabase.from('chat_messages').insert({ ...message, ...subject })
  if (error && !isDuplicate(error) && orPlain) {
    ;({ error } = await supabase.from('chat_messages').insert(message))
  }
  if (error && !isDuplicate(error)) throw error
  void queryClient.invalidateQueries({ queryKey: INBOX_KEY })
  void queryClient.invalidateQueries({ queryKey: chatKey(conversationId) })
}
