import type { TestBackend } from '@/dev/testing/backend'

import { addPost, type AnyClient, type Member } from './members'

export const EXCLUDED = 'P0001 你的帳號目前不能參加活動'

const PHASES = ['upcoming', 'submission', 'review', 'voting', 'post_vote_review']
let contests = 0

interface Terms {
  slug?: string
  /** How many votes each member has. */
  votes?: number
  topN?: number
  awards?: object[]
}

/** Creates a contest and moves it to the given phase, as operators do. */
export async function newContest(
  backend: TestBackend,
  phase: string,
  { slug = `contest-${++contests}`, votes = 3, topN = 0, awards = [] }: Terms = {},
): Promise<string> {
  const [made] = await backend.sql<{ id: string }>(
    `select private.contest_create('${slug}', '{"en": {"name": "Night"}}',
       jsonb_build_object('submission_end_at', now() + interval '1 day',
         'voting_duration_seconds', 86400), ${votes}, ${topN}, '${JSON.stringify(awards)}') as id`,
  )
  if (phase === 'draft') return made!.id
  for (const step of PHASES.slice(0, PHASES.indexOf(phase) + 1)) {
    await setPhase(backend, made!.id, step)
  }
  return made!.id
}

export const setPhase = (backend: TestBackend, contest: string, phase: string) =>
  backend.sql(`select private.contest_set_phase('${contest}', '${phase}')`)

/** Publishes the results and returns their version. */
export async function publishResults(backend: TestBackend, contest: string) {
  const [row] = await backend.sql<{ version: number }>(
    `select private.contest_publish('${contest}') as version`,
  )
  return row?.version
}

export const enter = (who: Member, contest: string, post: string) =>
  who.client.rpc('contest_enter', { p_contest: contest, p_post: post })

export const vote = (who: Member, contest: string, entry: string) =>
  who.client.rpc('contest_cast_vote', { p_contest: contest, p_entry: entry })

/** Enters a new post of the member in any phase, and returns the id of the entry. */
export async function entered(
  backend: TestBackend,
  who: Member,
  contest: string,
  values = '',
): Promise<string> {
  const post = await addPost(backend, who)
  await backend.sql(
    `insert into private.contest_entries (contest_id, post_id, user_id)
       values ('${contest}', '${post}', '${who.id}')`,
  )
  const { id } = await entryOf(backend, post)
  if (values) await changeEntry(backend, id, values)
  return id
}

export const changeEntry = (backend: TestBackend, entry: string, values: string) =>
  backend.sql(`update private.contest_entries set ${values} where id = '${entry}'`)

export async function entryOf(backend: TestBackend, post: string) {
  const [entry] = await backend.sql<{ id: string; state: string }>(
    `select id, state from private.contest_entries where post_id = '${post}'`,
  )
  return entry!
}

export async function postOf(backend: TestBackend, entry: string): Promise<string> {
  const [row] = await backend.sql<{ post_id: string }>(
    `select post_id from private.contest_entries where id = '${entry}'`,
  )
  return row!.post_id
}

export const read = async (client: AnyClient, name: string, values: object = {}) =>
  (await client.rpc(name, values).throwOnError()).data

/** The payloads of a member's notifications about contests, the oldest first. */
export async function contestNotices(who: Member) {
  const { data } = await who.client
    .from('notifications')
    .select('payload')
    .like('type', 'contest%')
    .order('id')
    .throwOnError()
  return data.map(({ payload }) => payload)
}
