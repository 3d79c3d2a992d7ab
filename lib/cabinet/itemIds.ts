import type { CabinetLayout } from '@/lib/cabinet/layout'

/** Cabinets, parts, furniture and wall patches are numbered each by themselves. */
export type IdPrefix = 'c' | 'p' | 'f' | 'w'

type Issuer = (prefix: IdPrefix) => string

let stableIds: Issuer | null = null

/** Lets a caller issue the ids of new items; null gives numbering back to the model. */
export function configureStableIds(issuer: Issuer | null) {
  stableIds = issuer
}

const itemsOf = (layout: CabinetLayout, prefix: IdPrefix): readonly { id: string }[] =>
  ({
    c: () => layout.cabinets,
    p: () => layout.cabinets.flatMap(({ parts }) => parts),
    f: () => layout.furniture ?? [],
    w: () => layout.patches ?? [],
  })[prefix]()

/** Longer numbers could not be counted on exactly, and the next id would repeat. */
const NUMBERED = /^[a-z]\d{1,15}$/

/** One above the highest number among the items of a kind. */
export function nextId(layout: CabinetLayout, prefix: IdPrefix): string {
  if (stableIds) return stableIds(prefix)
  let highest = 0
  for (const { id } of itemsOf(layout, prefix)) {
    if (id.startsWith(prefix) && NUMBERED.test(id)) highest = Math.max(highest, Number(id.slice(1)))
  }
  return `${prefix}${highest + 1}`
}
