/** Items in an order of their own, and the others below them. */
export interface Arrangement<Item> {
  ordered: readonly Item[]
  others: readonly Item[]
}

interface Orderable {
  id: string
  sortIndex?: number | null
  createdAt?: string
}

export const splitByOrder = <Item extends Orderable>(
  items: readonly Item[],
): Arrangement<Item> => ({
  ordered: items.filter((item) => typeof item.sortIndex === 'number'),
  others: items.filter((item) => typeof item.sortIndex !== 'number'),
})

/** Takes an item into the order, as its last. */
export function moveToOrdered<Item extends Orderable>(
  { ordered, others }: Arrangement<Item>,
  id: string,
): Arrangement<Item> {
  return {
    ordered: [...ordered, ...others.filter((item) => item.id === id)],
    others: others.filter((item) => item.id !== id),
  }
}

const time = ({ createdAt }: Orderable) => Date.parse(createdAt ?? '')

/** Takes an item out of the order; the others stay newest first, and those without a time last. */
export function moveToOthers<Item extends Orderable>(
  { ordered, others }: Arrangement<Item>,
  id: string,
): Arrangement<Item> {
  const moved = ordered.filter((item) => item.id === id)
  const older = others.findIndex((other) => moved.some((item) => time(other) < time(item)))
  const place = older < 0 ? others.length : older
  return {
    ordered: ordered.filter((item) => item.id !== id),
    others: [...others.slice(0, place), ...moved, ...others.slice(place)],
  }
}
