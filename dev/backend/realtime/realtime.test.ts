/** @jest-environment <rootDir>/dev/testing/backendEnvironment.js */
import type { RealtimePostgresChangesPayload, SupabaseClient } from '@supabase/supabase-js'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'

type Change = RealtimePostgresChangesPayload<{ id: number; body: string }>

let backend: TestBackend
beforeAll(async () => {
  backend = await startBackend([
    '--memory',
    '--no-seed',
    '--sql',
    'dev/backend/realtime/fixture/schema.sql',
  ])
}, START_TIMEOUT)
afterAll(() => backend.close())

/** A signed-in client; its tables are those of the fixture, not of the app. */
async function join() {
  const { client } = await backend.signUp()
  return client as unknown as SupabaseClient
}

/** Subscribes to changes and collects them. Resolves when the server has accepted or refused. */
async function listen(client: SupabaseClient, filter?: string, table = 'notes') {
  const heard: Change[] = []
  // The first `system` message settles this, with `ok` once the bindings are active or `error` if
  // one was refused. Later messages change nothing, as a promise settles only once.
  const notice = await new Promise<{ status: string }>((resolve) => {
    // A random topic keeps the listeners of one client apart: joining a topic again would close
    // its earlier channel.
    client
      .channel(`test-${Math.random()}`)
      .on('postgres_changes', { event: '*', schema: 'public', table, filter }, (change: Change) => {
        heard.push(change)
      })
      .on('system', {}, resolve)
      .subscribe()
  })
  return { heard, status: notice.status }
}

async function until(condition: () => boolean) {
  // Polls every 20 ms for about 5 seconds, then fails with a message that names the cause.
  const limit = Date.now() + 5000
  while (!condition()) {
    if (Date.now() > limit) throw new Error('The expected changes did not arrive in time')
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

test('members only get changes of their own rows, with the columns they may read', async () => {
  const member = await join()
  const stranger = await join()
  const all = await listen(member)
  const blueRoom = await listen(member, 'room=eq.blue')
  const elsewhere = await listen(stranger)

  await member.from('notes').insert({ room: 'red', body: 'one', draft: 'hidden' }).throwOnError()
  // Waiting after each write fixes the positions: `heard[0]` is the red row with id 1, `heard[1]`
  // the blue one with id 2.
  await until(() => all.heard.length === 1)
  await member.from('notes').insert({ room: 'blue', body: 'two' }).throwOnError()
  await until(() => all.heard.length === 2)
  await member.from('notes').update({ body: 'changed' }).eq('room', 'blue').throwOnError()
  // `all` hears two inserts and one update, which makes 3. `blueRoom` misses the red insert and
  // hears 2.
  await until(() => all.heard.length === 3 && blueRoom.heard.length === 2)

  expect(all.heard[0]).toMatchObject({ eventType: 'INSERT', table: 'notes', errors: null })
  // `toEqual` also fails on extra keys, so this proves that `draft` was left out although the
  // insert set it.
  expect(all.heard[0]?.new).toEqual({ id: 1, owner: expect.any(String), room: 'red', body: 'one' })
  expect(all.heard[2]).toMatchObject({
    eventType: 'UPDATE',
    new: { id: 2, body: 'changed' },
    old: { id: 2 },
  })
  expect(blueRoom.heard.map((change) => change.eventType)).toEqual(['INSERT', 'UPDATE'])

  // Changes arrive in order: after the stranger's own row, no change of the member can follow.
  await stranger.from('notes').insert({ room: 'red', body: 'mine' }).throwOnError()
  await until(() => elsewhere.heard.length > 0)
  // The match includes the array's length, so a single change of the member in this list would
  // fail the test.
  expect(elsewhere.heard.map((change) => change.new)).toMatchObject([{ body: 'mine' }])

  await Promise.all([member.removeAllChannels(), stranger.removeAllChannels()])
})

test('all changes of a transaction arrive, and filters on the key match deleted rows', async () => {
  const member = await join()
  const all = await listen(member)
  await member.from('notes').insert({ room: 'red', body: 'draft' }).throwOnError()
  await until(() => all.heard.length === 1)
  // Read from the change and not written as a number, because rows of an earlier test may have
  // used up ids.
  const { id } = all.heard[0]?.new as { id: number }
  // Joined after the insert, so this listener hears the two updates and the deletion, but no
  // `INSERT`.
  const one = await listen(member, `id=eq.${id}`)

  await member.rpc('rewrite_twice').throwOnError()
  await member.from('notes').delete().eq('id', id).throwOnError()
  await until(() => one.heard.length === 3)
  expect(one.heard.map((change) => change.eventType)).toEqual(['UPDATE', 'UPDATE', 'DELETE'])
  await member.removeAllChannels()
})

test.each([
  ['a table that is not published', undefined, 'secrets'],
  ['a column that does not exist', 'x=eq.1', 'notes'],
  ['a column that the caller may not read', 'draft=eq.x', 'notes'],
  ['a value of another type', 'id=eq.one', 'notes'],
  ['SQL in a value', "id=eq.1' or true --", 'notes'],
])('%s is refused with a notice', async (_, filter, table) => {
  const client = await join()
  // The server still answers such a join with `ok` and reports the refusal only in the `system`
  // notice, so the notice is what counts.
  expect((await listen(client, filter, table)).status).toBe('error')
  await client.removeAllChannels()
})
