import { type Claims } from '../database'
import { isBodyless } from '../httpErrors'
import { areHeaders, restError, statusOf } from './errors'
import { type Format } from './mediaType'
import { appliedPreferences, type Preferences } from './preferences'
import { type ParsedQuery } from './queryString'
import { type SchemaCache } from './schemaCache'
import { type Result } from './statement'

/** A request with everything that was parsed from its URL and headers. */
export interface RestRequest {
  method: string
  headers: Headers
  body: string
  caller: Claims
  schema: SchemaCache
  query: ParsedQuery
  preferences: Preferences
  format: Format
  /** The maximum number of rows that a read or a call returns; unlimited if missing. */
  maxRows?: number
  /** Refuse updates and deletes of a whole table, as the hosted service does. */
  needsFilter: boolean
}

export interface ResponseOptions {
  status: number
  range?: string
  location?: string
  /** The format of the body; by default the one that the request asks for. */
  format?: Format
  /** The preferences that this kind of request follows. */
  applied: (keyof Preferences)[]
}

const COMMON = ['tx', 'handling', 'timezone'] as const

export function respond(
  request: RestRequest,
  result: Result,
  { status, range, location, applied, format = request.format }: ResponseOptions,
): Response {
  const { method, preferences } = request
  const headers = new Headers(appliedPreferences(preferences, [...applied, ...COMMON]))
  if (range) headers.set('Content-Range', range)
  if (location) headers.set('Location', location)
  const isWrite = applied.includes('return')
  const hasBody = status !== 204 && (!isWrite || preferences.return === 'representation')
  if (hasBody) headers.set('Content-Type', format.contentType)
  for (const [name, value] of raisedHeaders(result.headers)) {
    if (name.toLowerCase() === 'set-cookie') headers.append(name, value)
    else headers.set(name, value)
  }
  const finalStatus = raisedStatus(result.status) ?? status
  const isSent = hasBody && !isBodyless(finalStatus) && method !== 'HEAD'
  return new Response(isSent ? bodyOf(result, format) : null, { status: finalStatus, headers })
}

/** The database returns bytes as text: `\x` and hexadecimal digits. */
const bodyOf = ({ body }: Result, { kind }: Format): string | Uint8Array<ArrayBuffer> =>
  kind === 'bytes' ? Uint8Array.from(Buffer.from(body.slice(2), 'hex')) : body

/** What the database set as `response.status`. */
function raisedStatus(value: string | null | undefined): number | undefined {
  if (!value) return undefined
  const status = statusOf(value)
  if (status !== undefined) return status
  throw restError(500, 'PGRST112', 'response.status guc must be a valid status code')
}

/** What the database set as `response.headers`: `[{"name": "value"}, …]`. */
function raisedHeaders(value: string | null | undefined): [string, string][] {
  if (!value) return []
  try {
    const parsed: unknown = JSON.parse(value)
    if (!Array.isArray(parsed)) throw new Error('not a list')
    const entries = parsed.flatMap((item) => Object.entries(item as Record<string, unknown>))
    if (areHeaders(entries)) return entries
  } catch {
    // Not JSON: gets the same error as JSON of another form.
  }
  const message =
    'response.headers guc must be a JSON array composed of objects with a single key and a string value'
  throw restError(500, 'PGRST111', message)
}

/** Throws if a request affected more rows than it allows. This also rolls back the write. */
export function assertMaxAffected({ preferences }: RestRequest, rows: number): void {
  const limit = preferences['max-affected']
  if (limit === undefined || rows <= Number(limit)) return
  const message = 'Query result exceeds max-affected preference constraint'
  throw restError(400, 'PGRST124', message, { details: `The query affects ${rows} rows` })
}
