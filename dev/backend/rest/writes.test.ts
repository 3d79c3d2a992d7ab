/** @jest-environment <rootDir>/dev/testing/backendEnvironment.js */
import { createClient, type SupabaseClient } from '@supabase/supabase-js'

import { START_TIMEOUT } from '@/dev/testing/backend'

import { startFixture } from './fixture/requests'

/**
 * All tests share one backend, and rows written by one remain for the next. That is why the tests
 * insert musicians under ids of their own, such as 40, 60 and 70.
 */
let fixture: Awaited<ReturnType<typeof startFixture>>
let client: SupabaseClient
beforeAll(async () => {
  fixture = await startFixture()
  const { url, anonKey } = fixture.backend
  client = createClient(url, anonKey, { realtime: { transport: WebSocket } })
}, START_TIMEOUT)
afterAll(() => fixture.backend.close())

/**
 * `maybeSingle` gives null data when no row matches, so a missing musician yields undefined
 * instead of an error.
 */
const nameOf = async (id: number) =>
  (await client.from('musicians').select('name').eq('id', id).maybeSingle()).data?.name

const returning = { Prefer: 'return=representation' }

describe('inserts', () => {
  it('returns the written row with embedded resources', async () => {
    const row = { title: 'Dawn', composer_id: 1 }
    const insert = client.from('works').insert(row).select('title,price,composers(last_name)')
    // `price` isn't in the inserted row, so 9.5 must come from the database. `composer_id` isn't
    // selected either, but the write has to return it for the composer to be found.
    expect((await insert.single()).data).toEqual({
      title: 'Dawn',
      price: 9.5,
      composers: { last_name: 'Berg' },
    })
  })
})

describe('upserts', () => {
  it('update existing rows or leave them unchanged', async () => {
    await client.from('musicians').insert({ id: 40, name: 'old' })
    // No conflict column is named, so the primary key decides. Ignoring duplicates keeps `old`;
    // the second upsert then overwrites row 40 and inserts row 41 in the same statement.
    await client.from('musicians').upsert({ id: 40, name: 'new' }, { ignoreDuplicates: true })
    expect(await nameOf(40)).toBe('old')
    await client.from('musicians').upsert([
      { id: 40, name: 'new' },
      { id: 41, name: 'other' },
    ])
    expect([await nameOf(40), await nameOf(41)]).toEqual(['new', 'other'])
  })

  it('can detect conflicts by another unique column', async () => {
    // The row has no id. Getting id 1 back shows that the existing work was found by its title and
    // updated, not inserted anew.
    const row = { title: 'Morning', year: 1725 }
    const upsert = client.from('works').upsert(row, { onConflict: 'title' }).select('id,year')
    expect((await upsert).data).toEqual([{ id: 1, year: 1725 }])
  })
})

describe('updates and deletes', () => {
  it('change only the filtered rows and count them', async () => {
    await client.from('musicians').insert([60, 61, 62].map((id) => ({ id, name: 'x' })))
    const update = client.from('musicians').update({ name: 'y' }, { count: 'exact' }).lte('id', 61)
    // Only 60 and 61 lie in the range. Without a `select` the response has no body, hence 204, and
    // the count arrives in the `Content-Range` header.
    expect(await update.gte('id', 60)).toMatchObject({ status: 204, count: 2 })
    const removed = await client.from('musicians').delete().in('id', [61, 62]).select('name')
    // The two names differ because 61 was updated before and 62 was not.
    expect(removed.data).toEqual([{ name: 'y' }, { name: 'x' }])
    expect([await nameOf(60), await nameOf(61)]).toEqual(['y', undefined])
  })

  it('change nothing after an error', async () => {
    await client.from('musicians').insert({ id: 70, name: 'kept' })
    // The filter matches at least musicians 1 and 70, while `single` demands exactly one row. The
    // 406 is raised only after the statement has run, so `kept` shows that the error also undoes
    // the update.
    const update = client.from('musicians').update({ name: 'lost' }).gt('id', 0).select().single()
    expect([(await update).status, await nameOf(70)]).toEqual([406, 'kept'])
  })

  it('have the restrictions of hosted projects', async () => {
    const messages = [
      (await client.from('musicians').update({ name: 'lost' })).error?.message,
      (await client.from('musicians').delete()).error?.message,
    ]
    // The 16,000 characters alone are below the server's limit of 16,384 bytes; the rest of the
    // request line and the headers take it beyond.
    const tooLong = await client.from('musicians').select().eq('name', 'x'.repeat(16_000))
    expect(messages).toEqual(['UPDATE requires a WHERE clause', 'DELETE requires a WHERE clause'])
    expect(tooLong.status).toBe(431)
  })

  it('do nothing with an empty change', async () => {
    // The filter matches existing musicians, so the empty list shows that a body without columns
    // selects no rows. The status is 200 and not 204 because the request asks for the rows.
    const request = { method: 'PATCH', headers: returning, body: {} }
    expect(await fixture.send('/musicians?id=gt.0', request)).toMatchObject({
      status: 200,
      body: [],
    })
  })
})

describe('refused writes', () => {
  // The first three bodies fail before any SQL is built: broken JSON, no JSON, and objects with
  // different keys. The misspelled column fails in the lookup of names. The five-digit codes are
  // Postgres's own, for a unique, not-null, foreign key and check violation and a missing
  // privilege.
  it.each([
    ['/musicians', '{"id":1', 400, 'PGRST102'],
    ['/musicians', '', 400, 'PGRST102'],
    ['/musicians', '[{"id":90,"name":"a"},{"id":91}]', 400, 'PGRST102'],
    ['/musicians', '{"id":90,"nmae":"a"}', 400, 'PGRST204'],
    ['/musicians', '{"id":1,"name":"a"}', 409, '23505'],
    ['/musicians', '{"id":90,"name":null}', 400, '23502'],
    ['/works', '{"title":"a","composer_id":99}', 409, '23503'],
    ['/sheets', '{"work_id":3,"pages":0}', 400, '23514'],
    ['/diaries', '{"id":9,"owner":"ida"}', 401, '42501'],
  ])('%s %s', async (path, body, status, code) => {
    const answer = await fixture.send(path, { method: 'POST', body })
    expect(answer).toMatchObject({ status, body: { code } })
  })
})

describe('procedures', () => {
  // The cases cover each shape of result: a single value, a list that may be empty, one object,
  // JSON passed through unchanged, and null. In the first, `b` is omitted and its default must
  // supply the other 10.
  it.each([
    ['add', { a: 1 }, 11],
    ['add', { a: 1, b: 2 }, 3],
    ['evens', { up_to: 4 }, [2, 4]],
    ['evens', { up_to: 1 }, []],
    ['split_name', { name: 'Ida Berg' }, { first: 'Ida', last: 'Berg' }],
    ['echo', { value: [1, { a: null }] }, [1, { a: null }]],
    ['nothing', undefined, null],
  ])('%s(%j)', async (name, args, expected) => {
    const { data, error } = await client.rpc(name, args)
    expect([data, error]).toEqual([expected, null])
  })

  it('return rows that can be read like those of a table', async () => {
    const call = () => client.rpc('works_after', { p_year: 1700 }, { count: 'exact' })
    const page = call().select('name:title,composers(full_name)').gt('year', 1750).order('title')
    // Two rows pass the filter and the range takes the second, so one row of a total of two gives
    // 206. The total is counted after filtering but before paging.
    expect(await page.range(1, 1)).toMatchObject({
      status: 206,
      count: 2,
      data: [{ name: 'Noon, part "two"', composers: { full_name: 'Otto Lind' } }],
    })
    expect((await call().eq('id', 3).single()).data).toMatchObject({ title: 'Evening' })
    // The hosted service, too, sorts only by selected columns.
    expect((await call().select('title').order('year')).error?.code).toBe('42703')
  })

  it('run once, even if their rows are counted', async () => {
    const count = async () => (await client.from('musicians').select('*', { count: 'exact' })).count
    // The count is compared with an earlier one because other tests leave musicians behind. If
    // counting called the function again, the difference would be two.
    const before = (await count()) ?? 0
    expect(await client.rpc('add_musician', {}, { count: 'exact' })).toMatchObject({ count: 1 })
    expect(await count()).toBe(before + 1)
  })

  // The first element only labels the case. 25006 is Postgres's code for a write in a read-only
  // transaction, which has to arrive as 405 even though the call is a POST.
  it.each([
    ['rule', 'fail', { code: 'P0001' }, 400, { message: 'Not today', details: 'Closed' }],
    ['status', 'fail', { code: 'PT402' }, 400, { code: 'unsupported' }],
    ['set status', 'teapot', {}, 400, { code: 'unsupported' }],
    ['write in a read', 'write_in_a_read', {}, 405, { code: '25006' }],
    ['ambiguous arguments', 'which', { x: 1 }, 300, { code: 'PGRST203' }],
    [
      'unknown argument',
      'add',
      { a: 1, c: 2 },
      404,
      {
        code: 'PGRST202',
        message: 'Could not find the function public.add(a, c) in the schema cache',
        hint: 'Perhaps you meant to call the function public.add(a, b)',
      },
    ],
  ])('refuse: %s', async (_, name, args, status, body) => {
    const answer = await fixture.send(`/rpc/${name}`, { method: 'POST', body: args })
    expect(answer).toMatchObject({ status, body })
  })
})

it('never mixes up the callers of simultaneous requests', async () => {
  const { anonKey, serviceKey } = fixture.backend
  // Every third key, starting with the first, is the service key: 14 of 40. The requests run at
  // once, and `Promise.all` keeps their order, so each role can be compared with the key at the
  // same position.
  const keys = Array.from({ length: 40 }, (_, at) => (at % 3 ? anonKey : serviceKey))
  const roles = await Promise.all(
    keys.map(async (key) => {
      const headers = { Authorization: `Bearer ${key}` }
      return (await fixture.send('/rpc/caller', { method: 'POST', headers })).body
    }),
  )
  expect(roles).toEqual(keys.map((key) => (key === anonKey ? 'anon' : 'service_role')))
})

it('sees new tables after a notification to reload the schema', async () => {
  // The first request makes sure that the table was unknown. The last follows the call without a
  // pause, so the new schema must be in use by then.
  expect((await fixture.send('/later')).status).toBe(404)
  await client.rpc('make_table')
  expect((await fixture.send('/later')).status).toBe(200)
})
