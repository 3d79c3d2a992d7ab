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

/** The record that a JSON text holds; null for any other text, and for one above the limit. */
export function parseRecord(text: string, limit = Infinity): Fields | null {
  if (text.length > limit) return null
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}
