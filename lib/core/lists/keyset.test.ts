import { nextCursor, rowsAfter } from '@/lib/core/lists/keyset'

test('a page begins after the last row of a full one, ties and odd texts included', () => {
  const rows = [
    { name: 'Mecha', id: 'a' },
    { name: 'Saber "Lily", v\\2', id: 'b' },
  ]
  const cursor = nextCursor(rows, 2, 'name', 'id')
  expect(rowsAfter(cursor!, 'name', 'id', 'gt')).toBe(
    'name.gt."Saber \\"Lily\\", v\\\\2",and(name.eq."Saber \\"Lily\\", v\\\\2",id.gt."b")',
  )
  expect(nextCursor(rows, 3, 'name', 'id')).toBeNull()
})
