import { act, renderHook } from '@testing-library/react-native'

import { useItemList } from '@/lib/market/itemList'

function itemList(limits: { max: number; min?: number }) {
  let made = 0
  const { result } = renderHook(() =>
    useItemList((name?: string) => ({ key: String(++made), name: name ?? '' }), limits),
  )
  const names = () => result.current.items.map((item) => item.name)
  return { list: () => result.current, names }
}

test('several changes in a row all count, within the limits', () => {
  const { list, names } = itemList({ max: 3 })
  act(() => ['a', 'b', 'c'].forEach((name) => list().addItem(name)))
  expect(names()).toEqual(['', 'a', 'b'])
  const [first, second, third] = list().items.map((item) => item.key) as [string, string, string]
  act(() => {
    list().patchItem(second, { name: 'changed' })
    list().patchItem('unknown', { name: 'nobody' })
    list().removeItem(first)
    list().removeItem(third)
    list().removeItem(second)
  })
  expect(names()).toEqual(['changed'])
})

test('a list with a minimum of 0 can become empty', () => {
  const { list } = itemList({ max: 3, min: 0 })
  act(() => list().removeItem(list().items[0]!.key))
  expect(list().items).toEqual([])
})
