/** Items that the member has put in order, and the others, which are shown below them. */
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

/** Moves an item to the end of the ordered ones. */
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

/** Moves an item to the others: before the first one that is older, or to the end. */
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
