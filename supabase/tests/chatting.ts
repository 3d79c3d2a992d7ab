import type { AnyClient, Member } from './members'

export const REFUSED = '42501 new row violates row-level security policy for table "chat_messages"'

export const openDm = (who: Member, other: Member) =>
  who.client.rpc('create_dm', { p_other: other.id })
export const dm = async (who: Member, other: Member): Promise<string> =>
  (await openDm(who, other).throwOnError()).data

export const send = (who: Member, conversation: string, values: object = {}) =>
  who.client
    .from('chat_messages')
    .insert({ conversation_id: conversation, sender_id: who.id, body: '你好', ...values })
export const sent = async (
  who: Member,
  conversation: string,
  values: object = {},
): Promise<number> =>
  (await send(who, conversation, values).select('id').single().throwOnError()).data.id

export const messagesIn = async ({ client }: { client: AnyClient }, conversation: string) =>
  (await client.from('chat_messages').select().eq('conversation_id', conversation).order('id')).data

export const inboxOf = async (who: Member) =>
  (await who.client.rpc('get_my_inbox').throwOnError()).data as Record<string, unknown>[]
