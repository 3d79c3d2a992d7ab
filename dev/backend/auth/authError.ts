/*
 * Gives the auth code one error type to throw and turns what reaches the error handler into a JSON
 * answer. An `AuthError` keeps its own status, an invalid-value error becomes a 400
 * `validation_failed`, and anything else is logged and answered with a 500.
 */
import type { Context } from 'hono'
import type { ContentfulStatusCode } from 'hono/utils/http-status'

import { isInvalidValueError } from '../httpErrors'

/** An error of the auth service. The client's error has the same `code` and `message`. */
export class AuthError extends Error {
  constructor(
    readonly status: ContentfulStatusCode,
    readonly code: string,
    message: string,
  ) {
    super(message)
  }
}

export const invalidInput = (message: string) => new AuthError(400, 'validation_failed', message)

export function authErrorResponse(reason: Error, c: Context): Response {
  const error = isInvalidValueError(reason) ? invalidInput(reason.message) : reason
  if (error instanceof AuthError) {
    return c.json({ code: error.status, error_code: error.code, msg: error.message }, error.status)
  }
  console.error(error)
  return c.json({ code: 500, error_code: 'unexpected_failure', msg: error.message }, 500)
}
