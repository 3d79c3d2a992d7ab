import type { TestBackend } from '@/dev/testing/backend'

import { operator, visitor, type Member } from './members'

export const SUSPENDED = 'P0001 此帳號已被停權'
export const FROZEN = 'P0001 你的交易功能已被凍結（棄單），請先申訴'
export const OWN_FOLDER = 'P0001 image_path 必須在你自己的資料夾下'
export const NOT_FOUND = 'P0001 找不到該刊登、無權限、或已結束'

/** Freezes a member's trading, as a moderator does. */
export async function freeze(backend: TestBackend, who: Member) {
  await moderate(backend, 'profiles', who.id, { manual_frozen: true })
}

/** The same member after signing out. */
export const signedOut = (backend: TestBackend, who: Member): Member => ({
  ...who,
  client: visitor(backend),
})

/** Changes a row as a moderator does. */
export async function moderate(backend: TestBackend, table: string, id: string, values: object) {
  await operator(backend).from(table).update(values).eq('id', id).throwOnError()
}

/** A row that is simply there: members may write only so many in a minute. */
export async function add(backend: TestBackend, table: string, values: object): Promise<string> {
  const { data } = await operator(backend)
    .from(table)
    .insert(values)
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

export async function stored(backend: TestBackend, table: string, id: string) {
  const { data } = await operator(backend).from(table).select().eq('id', id).single().throwOnError()
  return data
}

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

export const OFFER = {
  custom_name: 'Robot',
  price: 500,
  negotiable: true,
  authenticity: 'official',
  trade_methods: ['meetup'],
  meetup_area: '台北市',
}

export const inAnHour = () => new Date(Date.now() + 3_600_000).toISOString()
export const aMomentAgo = () => new Date(Date.now() - 1000).toISOString()
