import type { CabinetLayout } from '@/lib/cabinet/model/layout'

const LIGHT_KEYS = ['brightness', 'kelvin', 'aim', 'aims'] as const

/** Moves the light settings to the end of a record, regardless of when they were set. */
function lightKeysLast(record: Partial<Record<(typeof LIGHT_KEYS)[number], unknown>>) {
  for (const key of LIGHT_KEYS) {
    if (!(key in record)) continue
    const value = record[key]
    delete record[key]
    record[key] = value
  }
}

/** The plain record to store or to give to encodeB1(): a copy without an empty list of patches. */
export function serialize(layout: CabinetLayout): CabinetLayout {
  const copy = JSON.parse(JSON.stringify(layout)) as CabinetLayout
  const parts = copy.cabinets.flatMap((cabinet) => cabinet.parts)
  for (const item of [...copy.cabinets, ...parts, ...(copy.furniture ?? [])]) lightKeysLast(item)
  if (copy.patches?.length === 0) delete copy.patches
  return copy
}
