/** @jest-environment <rootDir>/dev/testing/backendEnvironment.js */
import { START_TIMEOUT } from '@/dev/testing/backend'

import { startFixture } from './fixture/requests'

let fixture: Awaited<ReturnType<typeof startFixture>>
beforeAll(async () => {
  fixture = await startFixture()
}, START_TIMEOUT)
afterAll(() => fixture.backend.close())

const titles = (body: unknown) => (body as { title: string }[]).map(({ title }) => title)

describe('filters', () => {
  it.each([
    ['title=in.("Noon, part \\"two\\"",Evening)', ['Noon, part "two"', 'Evening']],
    ['id=in.()', []],
    ['year=not.in.(1720,1801)', ['Evening']],
    ['year=is.null', ['Night (unfinished)']],
    ['price=not.is.null&year=gte.1801', ['Noon, part "two"']],
    ['title=ilike.*OON*', ['Noon, part "two"']],
    ['tags=cs.{piano,violin}', ['Evening']],
    ['tags=ov.{organ,violin}', ['Morning', 'Evening']],
    ['info->>key=eq.D', ['Noon, part "two"']],
    ['info->parts->1->>name=eq.two', ['Morning']],
    [
      'or=(title.eq."Noon, part \\"two\\"",and(year.gt.1700,year.lt.1750))',
      ['Morning', 'Noon, part "two"'],
    ],
    ['not.or=(year.is.null,tags.cs.{piano})', ['Morning']],
    ['added_at=eq.2024-05-06T07:08:09.123456%2B00:00&id=eq.1', ['Morning']],
    // Values never become SQL.
    ["title=eq.x' or true --", []],
    ['title=in.("x\') or (true")', []],
  ])('%s', async (filter, expected) => {
    const { body } = await fixture.send(`/works?select=title&order=id&${filter}`)
    expect(titles(body)).toEqual(expected)
  })
})

describe('selects', () => {
  it.each([
    [
      'values inside JSON, casts and computed columns',
      '/works?select=id::text,info->>key,first:info->parts->0,composers(full_name)&id=eq.1',
      [{ id: '1', key: 'C', first: { name: 'one' }, composers: { full_name: 'Anna Berg' } }],
    ],
    [
      'one object, a list, and a list through a junction',
      '/works?select=sheets(pages),performances(instrument),musicians(name)&id=eq.1',
      [
        {
          sheets: { pages: 40 },
          performances: [{ instrument: 'organ' }, { instrument: 'voice' }],
          musicians: [{ name: 'Ida' }, { name: 'Jon' }],
        },
      ],
    ],
    [
      'two references to the same table by column and by constraint',
      '/concerts?select=opening_id(title),closing:works!concerts_closing_id_fkey(title)&id=eq.2',
      [{ opening_id: { title: 'Evening' }, closing: { title: 'Morning' } }],
    ],
    [
      'references of a table to itself in both directions',
      '/composers?select=teacher:teacher_id(first_name),pupils:composers!teacher_id(first_name)&id=eq.2',
      [{ teacher: { first_name: 'Anna' }, pupils: [{ first_name: 'Clara' }] }],
    ],
    [
      'relationships of views',
      '/old_works?select=name,composers(last_name),musicians(name)',
      [
        {
          name: 'Morning',
          composers: { last_name: 'Berg' },
          musicians: [{ name: 'Ida' }, { name: 'Jon' }],
        },
      ],
    ],
    [
      'relationships of tables that can be read only through views',
      '/concerts?select=halls(name),bookings(hall)&id=eq.2',
      [{ halls: [{ name: 'Old Hall' }], bookings: [{ hall: 1 }] }],
    ],
    [
      'names with special characters',
      '/odd names?select="say \\"hi\\""&"a,b"=eq.x',
      [{ 'say "hi"': 'y' }],
    ],
  ])('%s', async (_, path, expected) => {
    expect((await fixture.send(path)).body).toEqual(expected)
  })

  it('keeps numbers, times and null as the database writes them', async () => {
    const { text } = await fixture.send('/works?select=price,added_at,year&id=in.(1,4)&order=id')
    expect(text.replace(/\s/g, '')).toBe(
      '[{"price":12.00,"added_at":"2024-05-06T07:08:09.123456+00:00","year":1720},' +
        '{"price":1.10,"added_at":"2024-05-06T07:08:09.123456+00:00","year":null}]',
    )
  })
})

describe('embedded resources', () => {
  it.each([
    [
      'works?select=title,composers!inner()&composers.last_name=eq.Lind',
      ['Noon, part "two"', 'Evening'],
    ],
    [
      'works?select=title,performances!inner(musicians!inner())&performances.musicians.name=eq.Jon',
      ['Morning'],
    ],
    [
      'works?select=title,composers()&order=composers(last_name).desc.nullslast,title',
      ['Evening', 'Noon, part "two"', 'Morning', 'Night (unfinished)'],
    ],
  ])('filter and order their parent rows: %s', async (path, expected) => {
    const { body } = await fixture.send(`/${path}${path.includes('order=') ? '' : '&order=id'}`)
    expect(titles(body)).toEqual(expected)
  })

  it('have filters, order and pages of their own', async () => {
    const own = 'works.order=year.desc&works.offset=1&works.limit=1&works.tags=cs.{piano}'
    const { body } = await fixture.send(`/composers?select=works(title)&order=id&${own}`)
    expect(body).toEqual([{ works: [] }, { works: [{ title: 'Noon, part "two"' }] }, { works: [] }])
  })
})

it.each([
  ['GET', 'limit=2&offset=1', {}, 200, '1-2/*'],
  ['GET', 'limit=2&offset=1', { Prefer: 'count=exact' }, 206, '1-2/4'],
  ['GET', 'offset=9', { Prefer: 'count=exact' }, 416, '*/4'],
  ['GET', 'id=eq.9', { Prefer: 'count=estimated' }, 200, '*/0'],
  ['HEAD', '', { Prefer: 'count=exact' }, 200, '0-3/4'],
])('pages and counts rows: %s %s %j', async (method, query, headers, status, range) => {
  const answer = await fixture.send(`/works?${query}`, { method, headers })
  expect([answer.status, answer.headers.get('content-range')]).toEqual([status, range])
  if (method === 'HEAD') expect(answer.text).toBe('')
})

describe('refusals', () => {
  it.each([
    ['/wroks', 404, 'PGRST205', "Could not find the table 'public.wroks' in the schema cache"],
    ['/works?select=nope', 400, '42703', 'column works.nope does not exist'],
    ['/works?id=eq.x', 400, '22P02', 'invalid input syntax for type integer: "x"'],
    [
      '/works?select=halls(id)',
      400,
      'PGRST200',
      "Could not find a relationship between 'works' and 'halls' in the schema cache",
    ],
    [
      '/composers?select=teacher:composers_teacher_id_fkey(first_name)',
      400,
      'PGRST200',
      "Could not find a relationship between 'composers' and 'composers_teacher_id_fkey' in the schema cache",
    ],
    [
      '/works?select=sheets(pages),sheets(id)',
      400,
      '42712',
      'table name "works_sheets_1" specified more than once',
    ],
    [
      '/concerts?select=works(title)',
      300,
      'PGRST201',
      "Could not embed because more than one relationship was found for 'concerts' and 'works'",
    ],
    [
      '/works?composers.id=eq.1',
      400,
      'PGRST108',
      "'composers' is not an embedded resource in this request",
    ],
    [
      '/composers?select=works(id)&order=works(id)',
      400,
      'PGRST118',
      "A related order on 'works' is not possible",
    ],
    ['/works?select=price.sum()', 400, 'PGRST123', 'Use of aggregate functions is not allowed'],
    ['/works?select=count()', 400, 'PGRST123', 'Use of aggregate functions is not allowed'],
    [
      '/vault.halls',
      404,
      'PGRST205',
      "Could not find the table 'public.vault.halls' in the schema cache",
    ],
    ['/diaries', 401, '42501', 'permission denied for table diaries'],
    ['/a/b', 404, 'PGRST125', 'Invalid path specified in request URL'],
  ])('%s', async (path, status, code, message) => {
    expect(await fixture.send(path)).toMatchObject({ status, body: { code, message } })
  })

  it.each([
    [{ Accept: 'application/vnd.pgrst.object+json' }, 406, 'PGRST116'],
    [{ Accept: 'text/csv' }, 406, 'PGRST107'],
    [{ Accept: 'application/vnd.pgrst.plan+text; for="application/json"' }, 406, 'PGRST107'],
    [{ Range: '0-1' }, 400, 'unsupported'],
    [{ 'Accept-Profile': 'private' }, 406, 'PGRST106'],
    [{ Prefer: 'timezone=Asia/Taipei' }, 400, 'unsupported'],
    [
      { Authorization: 'Bearer eyJhbGciOiJIUzI1NiJ9.eyJyb2xlIjoic2VydmljZV9yb2xlIn0.x' },
      401,
      'PGRST301',
    ],
  ])('%j', async (headers, status, code) => {
    expect(await fixture.send('/works', { headers })).toMatchObject({ status, body: { code } })
  })

  it('lists the relationships to choose from', async () => {
    const { body } = await fixture.send('/concerts?select=works(title)')
    expect(body).toMatchObject({
      hint:
        "Try changing 'works' to one of the following: 'works!concerts_closing_id_fkey', " +
        "'works!concerts_opening_id_fkey'. Find the desired relationship in the 'details' key.",
      details: [
        {
          cardinality: 'many-to-one',
          embedding: 'concerts with works',
          relationship: 'concerts_closing_id_fkey using concerts(closing_id) and works(id)',
        },
        { relationship: 'concerts_opening_id_fkey using concerts(opening_id) and works(id)' },
      ],
    })
  })
})

it.each([
  ['/works?select=title,...composers(last_name)', 'spread columns'],
  ['/works?title=fts.noon', 'the filter operator fts'],
  ['/works?title=like(any).{Noon}', 'the filter operator like(any)'],
  ['/works?select=id,sheets()&sheets=is.null', 'filters by whether there are related rows'],
  ['/rpc/add?a=1', 'GET requests to functions'],
])('says what it lacks: %s', async (path, feature) => {
  const message = `The development backend does not support ${feature}`
  expect(await fixture.send(path)).toMatchObject({ status: 400, body: { message } })
})

// Any of these would crash the embedded database.
describe('what nests too deeply', () => {
  const nest = (open: string, inner: string, close: string, times = 6000) =>
    open.repeat(times) + inner + close.repeat(times)

  it.each([
    ['conditions', `/works?or=${nest('(or', '(id.eq.1)', ')', 3000)}`, undefined],
    ['embedded resources', `/works?select=${nest('composers(works(', 'id', '))', 300)}`, undefined],
    ['a body', '/rpc/echo', `{"value":${nest('[', '', ']')}}`],
    ['a body with an escaped quote', '/rpc/echo', `{"value":{"a\\"":${nest('[', '', ']')}}}`],
  ])('is refused: %s', async (_, path, body) => {
    const answer = await fixture.send(path, { method: body ? 'POST' : 'GET', body })
    expect(answer).toMatchObject({ status: 413, body: { code: '54001' } })
    expect((await fixture.send('/works?select=id&id=eq.1')).body).toEqual([{ id: 1 }])
  })
})
