/*
 * Turns an incoming HTTP request into a `RestRequest` and JSON text into rows. `readRequest`
 * checks the headers and keeps the body as plain text; `parsePayload` parses such a text
 * separately, and `assertSameKeys` is a further check on its result. Unsupported profiles, media
 * types and preferences throw instead of being ignored.
 */
import { type Claims } from '../database'
import { invalidBody, restError, unsupported } from './errors'
import { type SchemaCache } from './schemaCache'

/** The most rows that a response has, like `max_rows` in `supabase/config.toml`. */
export const MAX_ROWS = 10_000

const PREFERENCES = [
  'count=exact',
  'resolution=ignore-duplicates',
  'resolution=merge-duplicates',
  'return=minimal',
  'return=representation',
] as const

type Preference = (typeof PREFERENCES)[number]

export interface RestRequest {
  method: string
  params: URLSearchParams
  body: string
  caller: Claims
  schema: SchemaCache
  /** Whether the client wants a single object and not a list. */
  isSingle: boolean
  preferences: Preference[]
}

export async function readRequest(
  raw: Request,
  caller: Claims,
  schema: SchemaCache,
): Promise<RestRequest> {
  const { method, headers, url } = raw
  assertProfile(raw)
  if (headers.has('range')) throw unsupported('the header Range')
  const body = await raw.text()
  const type = headers.get('content-type')
  // A body without a Content-Type passes, and so does a foreign type without a body.
  // `application/json; charset=utf-8` matches because only the start is tested.
  if (body && type && !/^application\/json\b/i.test(type)) {
    throw invalidBody(`Content-Type not acceptable: ${type}`)
  }
  return {
    method,
    params: new URL(url).searchParams,
    body,
    caller,
    schema,
    isSingle: wantsObject(headers.get('accept')),
    preferences: preferencesOf(headers.get('prefer') ?? ''),
  }
}

function assertProfile({ method, headers }: Request): void {
  const isRead = method === 'GET' || method === 'HEAD'
  // Reads name their schema in one header and writes in another; the header of the other kind is
  // not looked at.
  const profile = headers.get(isRead ? 'accept-profile' : 'content-profile')
  if (profile === null || profile === 'public') return
  throw restError(406, 'PGRST106', 'The schema must be one of the following: public')
}

function wantsObject(accept: string | null): boolean {
  if (accept === 'application/vnd.pgrst.object+json') return true
  if (!accept || /(^|, *)(application\/json|\*\/\*)/.test(accept)) return false
  throw restError(406, 'PGRST107', `None of these media types are available: ${accept}`)
}

function preferencesOf(header: string): Preference[] {
  // An exact count is also a good estimate.
  const exact = header.replace(/\bcount=(planned|estimated)\b/, 'count=exact')
  // `return=minimal, count=planned` ends as `return=minimal` and `count=exact`. A missing header
  // yields one empty text, which the filter drops.
  const wishes = exact.split(',').map((text) => text.trim())
  return wishes.filter(Boolean).map((wish) => {
    const known = PREFERENCES.find((preference) => preference === wish)
    if (!known) throw unsupported(`the preference ${wish}`)
    return known
  })
}

/** The rows of a request body as JSON text, so that numbers keep every digit. */
export interface Payload {
  /** Always an array. */
  json: string
  columns: string[]
  rows: Record<string, unknown>[]
}

export function parsePayload(text: string): Payload {
  const value = parseJson(text)
  const rows: unknown[] = Array.isArray(value) ? value : [value]
  if (!rows.every(isRecord)) throw invalidBody('All object keys must match')
  // `json` reuses the original text because JSON.parse would round a number like
  // 12345678901234567890. The columns are those of the first row only; an empty array has none.
  return {
    json: Array.isArray(value) ? text : `[${text}]`,
    columns: Object.keys(rows[0] ?? {}),
    rows,
  }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw invalidBody('Empty or invalid json')
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Without `columns`, all rows of a request must have the same keys. */
export function assertSameKeys({ rows, columns }: Payload): void {
  // Equal counts and every column present mean equal sets, whatever the order. With columns a and
  // b, the keys a, b, c fail the count and a, c fail the lookup.
  const isSame = (row: Record<string, unknown>) =>
    Object.keys(row).length === columns.length && columns.every((name) => Object.hasOwn(row, name))
  if (!rows.every(isSame)) throw invalidBody('All object keys must match')
}
