/** @jest-environment <rootDir>/dev/testing/backendEnvironment.js */
import { createClient, type SupabaseClient } from '@supabase/supabase-js'

import { START_TIMEOUT, startBackend } from '@/dev/testing/backend'

import { startFixture } from './fixture/requests'

let fixture: Awaited<ReturnType<typeof startFixture>>
let client: SupabaseClient
beforeAll(async () => {
  fixture = await startFixture()
  const { url, anonKey } = fixture.backend
  client = createClient(url, anonKey, { realtime: { transport: WebSocket } })
}, START_TIMEOUT)
afterAll(() => fixture.backend.close())

const nameOf = async (id: number) =>
  (await client.from('musicians').select('name').eq('id', id).maybeSingle()).data?.name

const returning = { Prefer: 'return=representation' }

describe('inserts', () => {
  it('returns the written row with embedded resources', async () => {
    const row = { title: 'Dawn', composer_id: 1 }
    const insert = client.from('works').insert(row).select('title,price,composers(last_name)')
    expect((await insert.single()).data).toEqual({
      title: 'Dawn',
      price: 9.5,
      composers: { last_name: 'Berg' },
    })
  })

  it('fills missing keys of a list with null or with defaults', async () => {
    const prices = async (title: string, defaultToNull: boolean) => {
      const rows = [{ title }, { title: `${title} II`, price: 3 }]
      const { data } = await client.from('works').insert(rows, { defaultToNull }).select('price')
      return data?.map(({ price }) => price as number)
    }
    expect(await prices('Null', true)).toEqual([null, 3])
    expect(await prices('Default', false)).toEqual([9.5, 3])
  })

  it('returns the URL of a new row', async () => {
    const headers = {
      Prefer: 'return=headers-only',
      Accept: 'application/vnd.pgrst.object+json',
    }
    const body = { id: 20, name: 'Lee' }
    const answer = await fixture.send('/musicians', { method: 'POST', headers, body })
    expect([answer.status, answer.headers.get('location'), answer.text]).toEqual([
      201,
      '/musicians?id=eq.20',
      '',
    ])
  })

  it('reads and writes the values of a domain by its casts', async () => {
    const rows = [
      { id: 1, length: '3:05' },
      { id: 2, length: '12:00' },
    ]
    expect((await client.from('recordings').insert(rows).select()).data).toEqual(rows)
    const found = client.from('recordings').select('id,seconds:length::int').eq('length', '3:05')
    expect((await found).data).toEqual([{ id: 1, seconds: 185 }])
    expect((await client.from('recordings').select().in('length', ['12:00'])).data).toEqual([
      rows[1],
    ])
  })

  it('reads CSV and forms', async () => {
    const csv = { method: 'POST', headers: { ...returning, 'Content-Type': 'text/csv' } }
    const { body } = await fixture.send('/musicians', {
      ...csv,
      body: 'id,name\n30,"A ""B"", C"\n31,D',
    })
    expect(body).toEqual([
      { id: 30, name: 'A "B", C' },
      { id: 31, name: 'D' },
    ])
    const form = { ...returning, 'Content-Type': 'application/x-www-form-urlencoded' }
    const sent = await fixture.send('/musicians', {
      method: 'POST',
      headers: form,
      body: 'id=32&name=E+F',
    })
    expect(sent.body).toEqual([{ id: 32, name: 'E F' }])
  })
})

describe('upserts', () => {
  it('update existing rows or leave them unchanged', async () => {
    await client.from('musicians').insert({ id: 40, name: 'old' })
    await client.from('musicians').upsert({ id: 40, name: 'new' }, { ignoreDuplicates: true })
    expect(await nameOf(40)).toBe('old')
    const merged = await client.from('musicians').upsert([
      { id: 40, name: 'new' },
      { id: 41, name: 'other' },
    ])
    expect([merged.status, await nameOf(40), await nameOf(41)]).toEqual([201, 'new', 'other'])
    expect((await client.from('musicians').upsert({ id: 40, name: 'again' })).status).toBe(200)
  })

  it('can detect conflicts by another unique column', async () => {
    const row = { title: 'Morning', year: 1725 }
    const upsert = client.from('works').upsert(row, { onConflict: 'title' }).select('id,year')
    expect((await upsert).data).toEqual([{ id: 1, year: 1725 }])
  })

  it.each([
    ['id=eq.50', { id: 50, name: 'Put' }, 201],
    ['id=eq.50', { id: 50, name: 'Put again' }, 204],
    ['id=eq.50', { id: 51, name: 'Other' }, 400],
    ['name=eq.Put', { id: 50, name: 'Put' }, 405],
    ['id=eq.50&limit=1', { id: 50, name: 'Put' }, 400],
  ])('PUT %s %j', async (query, body, status) => {
    expect((await fixture.send(`/musicians?${query}`, { method: 'PUT', body })).status).toBe(status)
  })
})

describe('updates and deletes', () => {
  it('change only the filtered rows and count them', async () => {
    await client.from('musicians').insert([60, 61, 62].map((id) => ({ id, name: 'x' })))
    const update = client.from('musicians').update({ name: 'y' }, { count: 'exact' }).lte('id', 61)
    expect(await update.gte('id', 60)).toMatchObject({ status: 204, count: 2 })
    const removed = await client.from('musicians').delete().in('id', [61, 62]).select('name')
    expect(removed.data).toEqual([{ name: 'y' }, { name: 'x' }])
    expect([await nameOf(60), await nameOf(61)]).toEqual(['y', undefined])
  })

  it('change nothing after an error or with tx=rollback', async () => {
    await client.from('musicians').insert({ id: 70, name: 'kept' })
    const single = { ...returning, Accept: 'application/vnd.pgrst.object+json' }
    const few = { Prefer: 'handling=strict, max-affected=1' }
    const dry = { Prefer: 'tx=rollback' }
    const statuses = await Promise.all(
      [single, few, dry].map(async (headers) => {
        const request = { method: 'PATCH', headers, body: { name: 'lost' } }
        return (await fixture.send('/musicians?id=gt.0', request)).status
      }),
    )
    expect([...statuses, await nameOf(70)]).toEqual([406, 400, 204, 'kept'])
  })

  it(
    'have the restrictions of hosted projects when the app uses them',
    async () => {
      const backend = await startBackend()
      const flags = backend.operator().from('feature_flags')
      const messages = [
        (await flags.update({ enabled: true })).error?.message,
        (await flags.delete()).error?.message,
        (await flags.select('key.count()' as 'key')).error?.message,
      ]
      const tooLong = await flags.select().eq('key', 'x'.repeat(16_000))
      const kept = { key: 'kept', enabled: true }
      await flags.insert(kept).rollback()
      const { data } = await flags.select().eq('key', 'kept')
      await backend.close()
      expect(messages).toEqual([
        'UPDATE requires a WHERE clause',
        'DELETE requires a WHERE clause',
        'Use of aggregate functions is not allowed',
      ])
      expect([tooLong.status, data]).toEqual([431, [kept]])
    },
    START_TIMEOUT,
  )

  it('do nothing with an empty change', async () => {
    const request = { method: 'PATCH', headers: returning, body: {} }
    expect(await fixture.send('/musicians?id=gt.0', request)).toMatchObject({
      status: 200,
      body: [],
    })
  })
})

describe('refused writes', () => {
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
  it.each([
    ['add', { a: 1 }, 11],
    ['add', { a: 1, b: 2 }, 3],
    ['total', { numbers: [1, 2, 3] }, 6],
    ['split_name', { name: 'Ida Berg' }, { first: 'Ida', last: 'Berg' }],
    ['echo', [1, { a: null }], [1, { a: null }]],
    ['nothing', undefined, null],
  ])('%s(%j)', async (name, args, expected) => {
    const { data, error } = await client.rpc(name, args)
    expect([data, error]).toEqual([expected, null])
  })

  it('filters, orders and embeds rows of a table', async () => {
    const rows = client.rpc('works_after', { p_year: 1800 }, { count: 'exact' })
    const page = await rows.select('title,year,composers(last_name)').order('year').limit(1)
    expect(page).toMatchObject({
      count: 2,
      data: [{ title: 'Noon, part "two"', composers: { last_name: 'Lind' } }],
    })
  })

  it('orders rows by selected columns only, like writes', async () => {
    const replies = await Promise.all([
      client.rpc('works_after', { p_year: 1800 }).select('title').order('year'),
      client.from('works').update({ title: 'x' }).eq('id', 0).select('title').order('year'),
    ])
    expect(replies.map(({ error }) => error?.code)).toEqual(['42703', '42703'])
  })

  it('takes arguments from the URL of a GET request, which must not write', async () => {
    expect((await fixture.send('/rpc/total?numbers=1&numbers=5')).body).toBe(6)
    expect(await fixture.send('/rpc/count_up')).toMatchObject({
      status: 405,
      body: { code: '25006' },
    })
  })

  it('counts the rows without a second call', async () => {
    const count = async () => (await client.from('musicians').select('*', { count: 'exact' })).count
    const before = (await count()) ?? 0
    await client.rpc('add_musicians', { p_ids: [80, 81] }, { count: 'exact' })
    expect(await count()).toBe(before + 2)
  })

  it('counts a single value as one row', async () => {
    const headers = { Prefer: 'count=exact' }
    const answer = await fixture.send('/rpc/total?numbers=1&numbers=5', { headers })
    expect(answer.headers.get('content-range')).toBe('0-0/1')
  })

  it('can return and take other media types than JSON', async () => {
    const page = await fixture.send('/rpc/page', { headers: { Accept: 'text/html' } })
    expect([page.headers.get('content-type'), page.text]).toEqual(['text/html', '<h1>Hi</h1>'])
    const headers = { 'Content-Type': 'application/octet-stream' }
    const request = { method: 'POST', headers, body: 'four' }
    expect((await fixture.send('/rpc/size', request)).body).toBe(4)
    const letter = { method: 'POST', headers: { 'Content-Type': 'text/xml' }, body: '<p>Hi</p>' }
    expect((await fixture.send('/rpc/letter', letter)).body).toBe('<p>Hi</p>')
  })

  it('can read the request and set the response', async () => {
    const { body } = await fixture.send('/rpc/caller', { headers: { 'X-Agent': 'me' } })
    expect(body).toEqual({ role: 'anon', agent: 'me', method: 'GET', path: '/rpc/caller' })
    const answer = await fixture.send('/rpc/teapot')
    expect([answer.status, answer.headers.get('x-tea'), answer.body]).toEqual([
      418,
      'green',
      'short and stout',
    ])
  })

  it.each([
    ['rule', 400, { code: 'P0001', message: 'Not today', hint: 'Tomorrow', details: 'Closed' }],
    ['payment', 402, { code: 'PT402', message: 'Payment required' }],
    ['impossible', 500, { code: 'PT999' }],
    ['whole', 418, { code: 'TEA', message: 'I am a teapot', hint: 'Use a cup', details: null }],
    ['broken', 500, { code: 'PGRST121' }],
  ])('raises errors: %s', async (kind, status, body) => {
    expect(await fixture.send(`/rpc/fail?kind=${kind}`)).toMatchObject({ status, body })
  })

  it.each([
    [
      'ad',
      { a: 1, b: 2 },
      404,
      {
        code: 'PGRST202',
        message: 'Could not find the function public.ad(a, b) in the schema cache',
        hint: 'Perhaps you meant to call the function public.add',
      },
    ],
    ['which', { x: 1 }, 300, { code: 'PGRST203' }],
  ])('is unknown or ambiguous: %s', async (name, args, status, body) => {
    const answer = await fixture.send(`/rpc/${name}`, { method: 'POST', body: args })
    expect(answer).toMatchObject({ status, body })
  })
})

it('never mixes up the callers of simultaneous requests', async () => {
  const { anonKey, serviceKey } = fixture.backend
  const keys = Array.from({ length: 40 }, (_, at) => (at % 3 ? anonKey : serviceKey))
  const roles = await Promise.all(
    keys.map(async (key) => {
      const headers = { Authorization: `Bearer ${key}` }
      return ((await fixture.send('/rpc/caller', { headers })).body as { role: string }).role
    }),
  )
  expect(roles).toEqual(keys.map((key) => (key === anonKey ? 'anon' : 'service_role')))
})

it('sees new tables after a notification to reload the schema', async () => {
  expect((await fixture.send('/later')).status).toBe(404)
  await client.rpc('make_table')
  expect((await fixture.send('/later')).status).toBe(200)
})
