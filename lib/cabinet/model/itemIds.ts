import type { CabinetLayout } from '@/lib/cabinet/model/layout'

/** Cabinets, parts, furniture and wall patches are numbered each by themselves. */
export type IdPrefix = 'c' | 'p' | 'f' | 'w'

type Issuer = (prefix: IdPrefix) => string

let stableIds: Issuer | null = null

/** Lets a caller issue the ids of new items; null gives numbering back to the model. */
export function configureStableIds(issuer: Issuer | null) {
  stableIds = issuer
}

const NUMBERED = /^[a-z]\d+$/

/** Numbers new items one above the highest number counted so far. */
export class IdCounter {
  /** Stored numbers can be of any length, and a rounded one would be issued twice. */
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
