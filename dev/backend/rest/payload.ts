/*
 * Parses a request body by its content type into rows, kept both as objects and as JSON text. JSON
 * bodies keep their own text, while CSV and forms are written out as new JSON. The column names
 * come from the first row only, so a caller that relies on them for all rows has to run
 * `assertSameKeys`.
 */
import { parseCsv } from './csv'
import { invalidBody } from './errors'

/** The rows of a request body as JSON text, so that numbers keep every digit. */
export interface Payload {
  /** Always an array. */
  json: string
  isArray: boolean
  columns: string[]
  rows: Record<string, unknown>[]
}

const typeOf = (contentType: string | null): string =>
  contentType?.split(';')[0]?.trim().toLowerCase() || 'application/json'

export const isJson = (contentType: string | null): boolean =>
  typeOf(contentType) === 'application/json'

export function parsePayload(text: string, contentType: string | null): Payload {
  const type = typeOf(contentType)
  switch (type) {
    case 'application/json':
      return jsonPayload(text)
    case 'text/csv':
      return rowsPayload(parseCsv(text), true)
    case 'application/x-www-form-urlencoded':
      // When a form repeats a key, the last value wins.
      return rowsPayload([Object.fromEntries(new URLSearchParams(text))], false)
    default:
      throw invalidBody(`Content-Type not acceptable: ${type}`)
  }
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw invalidBody('Empty or invalid json')
  }
}

function jsonPayload(text: string): Payload {
  const value = parseJson(text)
  const isArray = Array.isArray(value)
  const rows: unknown[] = isArray ? (value as unknown[]) : [value]
  // Refuses numbers, null and nested lists as rows. An empty list passes and has no columns.
  if (!rows.every(isRecord)) throw invalidBody('All object keys must match')
  // Uses the text instead of the parsed value, which would turn 9007199254740993 into
  // 9007199254740992.
  return { json: isArray ? text : `[${text}]`, isArray, rows, columns: keysOf(rows) }
}

const rowsPayload = (rows: Record<string, unknown>[], isArray: boolean): Payload => ({
  json: JSON.stringify(rows),
  isArray,
  rows,
  columns: keysOf(rows),
})

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const keysOf = (rows: Record<string, unknown>[]): string[] => Object.keys(rows[0] ?? {})

/** Without `columns`, all rows of a request must have the same keys. */
export function assertSameKeys({ rows, columns }: Payload): void {
  // Equal counts and no missing name together mean the same set of keys, in any order. `{a}` fails
  // on the count next to `{a, b}`, and `{a, c}` fails on the name `b`.
  const isSame = (row: Record<string, unknown>) =>
    Object.keys(row).length === columns.length && columns.every((name) => Object.hasOwn(row, name))
  if (!rows.every(isSame)) throw invalidBody('All object keys must match')
}
