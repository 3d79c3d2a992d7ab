import type { CabinetLayout } from '@/lib/cabinet/model/layout'

/** Cabinets, parts, furniture and wall patches each have their own numbers. */
export type IdPrefix = 'c' | 'p' | 'f' | 'w'

type Issuer = (prefix: IdPrefix) => string

let stableIds: Issuer | null = null

/** Sets a function that creates the ids of new items. With null, the model numbers them again. */
export function configureStableIds(issuer: Issuer | null) {
  stableIds = issuer
}

const NUMBERED = /^[a-z]\d+$/

/** Numbers new items one above the highest number counted so far. */
export class IdCounter {
  /** A BigInt, because stored numbers can have any length: a rounded one would be issued twice. */
  private highest = BigInt(0)

  constructor(private readonly prefix: IdPrefix) {}

  count(id: string) {
    if (!id.startsWith(this.prefix) || !NUMBERED.test(id)) return
    const number = BigInt(id.slice(1))
    if (number > this.highest) this.highest = number
  }

  next(): string {
    return stableIds ? stableIds(this.prefix) : `${this.prefix}${this.highest + BigInt(1)}`
  }
}

const itemsOf = (layout: CabinetLayout, prefix: IdPrefix): readonly { id: string }[] =>
  ({
    c: () => layout.cabinets,
    p: () => layout.cabinets.flatMap(({ parts }) => parts),
    f: () => layout.furniture ?? [],
    w: () => layout.patches ?? [],
  })[prefix]()

export function nextId(layout: CabinetLayout, prefix: IdPrefix): string {
  const counter = new IdCounter(prefix)
  for (const { id } of itemsOf(layout, prefix)) counter.count(id)
  return counter.next()
}
