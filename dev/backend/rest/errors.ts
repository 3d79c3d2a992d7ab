import { HttpError, isPostgresError, type PostgresError } from '../httpErrors'
import { stackExhausted } from '../nesting'

interface ErrorFields {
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
  return new HttpError(status, { code, details, hint, message }, headers)
}

export const invalidBody = (message: string) => restError(400, 'PGRST102', message)

/** Refuses what hosted projects can do, but the app doesn't need. */
export const unsupported = (feature: string) =>
  restError(400, 'unsupported', `The development backend does not support ${feature}`)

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
  const { code, message, detail: details, hint } = error
  // In hosted projects, errors with these codes choose the status or the whole response.
  if (/^(PGRST|PT\d{3})$/.test(code)) return unsupported(`errors with the code ${code}`)
  const status = postgresStatus(code, signedIn)
  const headers: Record<string, string> = status === 401 ? { 'WWW-Authenticate': 'Bearer' } : {}
  return restError(status, code, message, { details, hint }, headers)
}

function postgresStatus(code: string, signedIn: boolean): number {
  if (code === '42501') return signedIn ? 403 : 401
  return STATUS_OF_CODE[code] ?? STATUS_OF_CLASS[code.slice(0, 2)] ?? 400
}
