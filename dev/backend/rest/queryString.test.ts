import { HttpError } from '../httpErrors'
import { parseConditions, parseOperation } from './filterParser'
import { parseQuery } from './queryString'
import { parseOrder, parseSelect } from './selectParser'

const field = (name: string, path: object[] = []) => ({ name, path })

describe('select', () => {
  it.each([
    ['*', [{ kind: 'all' }]],
    ['', []],
    [
      'id, name:full_name',
      [
        { kind: 'field', field: field('id') },
        { kind: 'field', alias: 'name', field: field('full_name') },
      ],
    ],
    [
      'info->parts->0->>name',
      [
        {
          kind: 'field',
          field: field('info', [
            { arrow: '->', key: 'parts' },
            { arrow: '->', key: 0 },
            { arrow: '->>', key: 'name' },
          ]),
        },
      ],
    ],
    [
      'by:composers!works_composer_id_fkey!inner(id,teacher_id())',
      [
        {
          kind: 'embed',
          alias: 'by',
          name: 'composers',
          hint: 'works_composer_id_fkey',
          inner: true,
          items: [
            { kind: 'field', field: field('id') },
            { kind: 'embed', name: 'teacher_id', inner: false, items: [] },
          ],
        },
      ],
    ],
    ['"a,b":"say \\"hi\\""', [{ kind: 'field', alias: 'a,b', field: field('say "hi"') }]],
  ])('reads %s', (text, items) => expect(parseSelect(text)).toEqual(items))
})

describe('filters', () => {
  it.each([
    ['eq.a,(b)"', { kind: 'compare', operator: '=', value: 'a,(b)"' }],
    ['in.(1,"a,b","say \\"hi\\" \\\\")', { kind: 'in', values: ['1', 'a,b', 'say "hi" \\'] }],
    ['in.()', { kind: 'in', values: [] }],
    ['is.null', { kind: 'is', value: 'null' }],
  ])('reads %s', (text, operation) => {
    expect(parseOperation(text)).toEqual({ negated: false, operation })
    expect(parseOperation(`not.${text}`)).toEqual({ negated: true, operation })
  })

  it('reads trees with quoted values and arrays', () => {
    const text = '(a.eq."x,)",not.and(b.cs.{1,2},c.not.in.(3,4)))'
    expect(parseConditions(text)).toMatchObject([
      { field: { name: 'a' }, operation: { value: 'x,)' } },
      {
        join: 'and',
        negated: true,
        conditions: [
          { field: { name: 'b' }, operation: { value: '{1,2}' } },
          { field: { name: 'c' }, negated: true, operation: { values: ['3', '4'] } },
        ],
      },
    ])
  })
})

it('reads orders', () => {
  expect(parseOrder('a.desc.nullslast,rel(b),info->>c.asc')).toEqual([
    { field: field('a'), direction: 'desc', nulls: 'last' },
    { embed: 'rel', field: field('b') },
    { field: field('info', [{ arrow: '->>', key: 'c' }]), direction: 'asc' },
  ])
})

it('assigns filters, orders and limits to the embedded resource that they name', () => {
  const query = new URLSearchParams('a.b.year=gt.5&a.b.limit=2&a.not.or=(x.eq.1)&order=id')
  const { scopes } = parseQuery(query)
  expect(scopes).toMatchObject([
    { path: ['a', 'b'], limit: 2, conditions: [{ field: { name: 'year' } }] },
    { path: ['a'], conditions: [{ kind: 'tree', join: 'or', negated: true }] },
    { path: [], order: [{ field: { name: 'id' } }] },
  ])
})

it.each([
  ['id=1', '"failed to parse filter (1)" (line 1, column 1)'],
  ['select=a(b', '"failed to parse select parameter (a(b)" (line 1, column 4)'],
  ['order=id.up', '"failed to parse order (id.up)" (line 1, column 4)'],
  ['or=(a.eq.1', '"failed to parse logic tree ((a.eq.1)" (line 1, column 8)'],
  ['or=(a.eq.1)) or (1=1', '"failed to parse logic tree ((a.eq.1)) or (1=1)" (line 1, column 9)'],
  ['limit=x', '"failed to parse limit (x)" (line 1, column 1)'],
])('refuses %s', (query, message) => {
  let refusal: unknown
  try {
    parseQuery(new URLSearchParams(query))
  } catch (error) {
    refusal = error
  }
  expect(refusal).toBeInstanceOf(HttpError)
  expect(refusal).toMatchObject({ status: 400, body: { code: 'PGRST100', message } })
})
