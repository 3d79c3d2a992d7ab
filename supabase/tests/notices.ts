import type { Member } from './members'

/** The payloads of a member's notifications of one type, oldest first. */
export async function notices(who: Member, type: string) {
  const { data } = await who.client
    .from('notifications')
    .select('payload')
    .eq('type', type)
    .order('id')
    .throwOnError()
  return data.map((row) => row.payload)
}

export async function unreadNotices(who: Member) {
  const { data } = await who.client
    .from('notifications')
    .select('type, payload')
    .eq('is_read', false)
    .throwOnError()
  return data
}
