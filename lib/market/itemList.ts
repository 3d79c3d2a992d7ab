import { useState } from 'react'

interface Limits {
  max: number
  min?: number
}

/** A form's list of items with keys, kept between `min` and `max` entries. */
export function useItemList<Item extends { key: string }, Argument = void>(
  makeItem: (argument?: Argument) => Item,
  { max, min = 1 }: Limits,
  initial?: Item[],
) {
  const [items, setItems] = useState<Item[]>(() => initial ?? [makeItem()])
  return {
    items,
    setItems,
    addItem: (argument?: Argument) =>
      setItems((list) => (list.length >= max ? list : [...list, makeItem(argument)])),
    patchItem: (key: string, changes: Partial<Item>) =>
      setItems((list) => list.map((item) => (item.key === key ? { ...item, ...changes } : item))),
    removeItem: (key: string) =>
      setItems((list) => (list.length <= min ? list : list.filter((item) => item.key !== key))),
  }
}
