/**
 * Whether a text names an entry of a table. Stored layouts are outside input, so inherited names
 * such as "constructor" must name nothing.
 */
export function own<T extends object>(table: T, key: unknown): key is Extract<keyof T, string> {
  return typeof key === 'string' && Object.prototype.hasOwnProperty.call(table, key)
}

export type Fields = Readonly<Record<string, unknown>>

/** Whether an unknown value is a record whose fields can be read. */
export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
