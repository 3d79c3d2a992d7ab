export type Fields = Readonly<Record<string, unknown>>

const isPlainRecord = (value: unknown): value is Fields =>
  typeof value === 'object' &&
  value !== null &&
  [Object.prototype, null].includes(Object.getPrototypeOf(value) as object | null)

/**
 * Replaces every record in a value by what `change` returns for it, also nested ones; null removes it
 * from its list. Parts that don't change stay the same objects, so that only changed rows render again.
 */
export function mapRecords<Value>(value: Value, change: (record: Fields) => Fields | null): Value {
  if (Array.isArray(value)) {
    const mapped = value.map((item: unknown) => mapRecords(item, change))
    if (mapped.every((item, index) => item === value[index])) return value
    return mapped.filter((item, index) => item !== null || value[index] === null) as Value
  }
  if (!isPlainRecord(value)) return value
  const changed = change(value)
  if (!changed) return changed as Value
  let mapped = changed
  // Copies only what changes: the whole cache is searched after each tap that stores something.
  for (const name of Object.keys(changed)) {
    const field = mapRecords(changed[name], change)
    if (field !== changed[name]) mapped = { ...mapped, [name]: field }
  }
  const isSame =
    mapped === value || Object.keys(mapped).every((name) => mapped[name] === value[name])
  return isSame ? value : (mapped as Value)
}
