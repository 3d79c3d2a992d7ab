import { HttpError, isPostgresError, type PostgresError } from '../httpErrors'
import { stackExhausted } from '../nesting'

export interface ErrorFields {
  details?: unknown
  hint?: string | null
}

/** An error in the form that clients of the REST layer know. */
export function restError(
  status: number,
  code: string,
  message: string,
  { details = null, hint = null }: ErrorFields = {},
  headers: Record<string, string> = {},
): HttpError {
  return new HttpError(
    status,
    { code, details, hint, message },
    { 'Content-Type': 'application/json; charset=utf-8', ...headers },
  )
}

export const invalidBody = (message: string) => restError(400, 'PGRST102', message)

const STATUS_OF_CODE: Record<string, number> = {
  '21000': 500,
  '23503': 409,
  '23505': 409,
  '25006': 405,
  '42883': 404,
  '42P01': 404,
  '42P17': 500,
  '53400': 500,
  P0001: 400,
}

const STATUS_OF_CLASS: Record<string, number> = {
  '08': 503,
  '09': 500,
  '0L': 403,
  '0P': 403,
  '25': 500,
  '28': 403,
  '2D': 500,
  '38': 500,
  '39': 500,
  '3B': 500,
  '40': 500,
  '53': 503,
  '54': 413,
  '55': 500,
  '57': 500,
  '58': 500,
  F0: 500,
  HV: 500,
  P0: 500,
  XX: 500,
}

/** Turns the error of a failed request into a response. Rethrows unexpected errors. */
export function toHttpError(error: unknown, signedIn: boolean): HttpError {
  if (error instanceof HttpError) return error
  if (isPostgresError(error)) return postgresHttpError(error, signedIn)
  // Thousands of nested conditions overflow the JavaScript stack before the database sees them.
  if (error instanceof RangeError) return postgresHttpError(stackExhausted(), signedIn)
  throw error
}

function postgresHttpError(error: PostgresError, signedIn: boolean): HttpError {
  if (error.code === 'PGRST') return raisedHttpError(error)
  const fields = { details: error.detail ?? null, hint: error.hint ?? null }
  const status = postgresStatus(error.code, signedIn)
  const headers: Record<string, string> = status === 401 ? { 'WWW-Authenticate': 'Bearer' } : {}
  return restError(status, error.code, error.message, fields, headers)
}

function postgresStatus(code: string, signedIn: boolean): number {
  if (code === '42501') return signedIn ? 403 : 401
  const custom = /^PT(\d{3})$/.exec(code)
  if (custom) return statusOf(custom[1]) ?? 500
  return STATUS_OF_CODE[code] ?? STATUS_OF_CLASS[code.slice(0, 2)] ?? 400
}

/** Reads an HTTP status. Returns undefined if no response can have it. */
export function statusOf(value: unknown): number | undefined {
  const status = Number(value)
  return Number.isInteger(status) && status >= 200 && status <= 599 ? status : undefined
}

interface RaisedMessage {
  code: string
  message: string
  details?: string
  hint?: string
}

interface RaisedDetail {
  status: number
  headers: Record<string, string>
}

/** `raise sqlstate 'PGRST'` sets the whole response: body in the message, status in the detail. */
function raisedHttpError(error: PostgresError): HttpError {
  const message = parseRaised<RaisedMessage>(
    error.message,
    (value) => typeof value.code === 'string' && typeof value.message === 'string',
  )
  if (!message) {
    return unreadableRaise(
      'MESSAGE',
      error.message,
      "'code', 'message' and optional keys: 'details', 'hint'",
    )
  }
  const detail = parseRaised<RaisedDetail>(
    error.detail ?? '',
    ({ status, headers }) =>
      statusOf(status) !== undefined &&
      headers !== undefined &&
      areHeaders(Object.entries(headers)),
  )
  if (!detail) {
    return unreadableRaise(
      'DETAIL',
      error.detail ?? '',
      "'status', 'headers' and optional key: 'status_text'",
    )
  }
  return restError(detail.status, message.code, message.message, message, detail.headers)
}

function parseRaised<T>(text: string, isComplete: (value: Partial<T>) => boolean): T | undefined {
  try {
    const value: unknown = JSON.parse(text)
    if (value && typeof value === 'object' && isComplete(value as Partial<T>)) return value as T
  } catch {
    // Not JSON: the caller names the part that could not be read.
  }
  return undefined
}

function unreadableRaise(part: string, value: string, keys: string): HttpError {
  return restError(
    500,
    'PGRST121',
    'Could not parse JSON in the "RAISE SQLSTATE \'PGRST\'" error',
    {
      details: `Invalid JSON value for ${part}: '${value}'`,
      hint: `${part} must be a JSON object with obligatory keys: ${keys}.`,
    },
  )
}

/** Whether these are valid names and values of HTTP headers. */
export function areHeaders(entries: [string, unknown][]): entries is [string, string][] {
  try {
    new Headers(entries as [string, string][])
    return entries.every(([, value]) => typeof value === 'string')
  } catch {
    return false
  }
}
