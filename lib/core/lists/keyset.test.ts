import { keyset, rowsAfter } from '@/lib/core/lists/keyset'

test('a page begins after the last row of a full one, despite ties and special characters', () => {
  const rows = [
    { name: 'Mecha', id: 'a' },
    { name: 'Saber "Lily", v\\2', id: 'b' },
  ]
  const cursor = keyset('name', 'id', 2).next(rows)
  expect(rowsAfter(cursor!, 'name', 'id', 'gt')).toBe(
    'name.gt."Saber \\"Lily\\", v\\\\2",and(name.eq."Saber \\"Lily\\", v\\\\2",id.gt."b")',
  )
  expect(keyset('name', 'id', 3).next(rows)).toBeNull()
})
