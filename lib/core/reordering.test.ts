import { moveToOrdered, moveToOthers, splitByOrder } from '@/lib/core/reordering'

const on = (id: string, day?: number, sortIndex?: number) => ({
  id,
  sortIndex,
  createdAt: day ? `2026-05-0${day}T08:00:00+00:00` : undefined,
})
const ids = (list: readonly { id: string }[]) => list.map(({ id }) => id).join('')

const start = splitByOrder([
  on('a', 3, 0),
  on('b', 5, 1),
  on('c', 4),
  on('d'),
  on('e', 2),
  on('x', 0, 2),
])

test('items with a sort index start in the upper list', () =>
  expect([ids(start.ordered), ids(start.others)]).toEqual(['abx', 'cde']))

test('an item that is moved up becomes the last of the upper list', () => {
  const { ordered, others } = moveToOrdered(start, 'd')
  expect([ids(ordered), ids(others)]).toEqual(['abxd', 'ce'])
})

test.each([
  ['a', 'cdae'],
  ['b', 'bcde'],
  ['x', 'cdex'],
])('%s moved down takes its place among the others by its time: %s', (id, expected) =>
  expect(ids(moveToOthers(start, id).others)).toBe(expected),
)
