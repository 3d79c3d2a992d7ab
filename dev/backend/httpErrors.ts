/** A response with an error status and a JSON body, thrown from anywhere below a route. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    readonly body: Record<string, unknown>,
    readonly headers: Record<string, string> = {},
  ) {
    super(typeof body.message === 'string' ? body.message : `HTTP ${status}`)
  }

  toResponse(): Response {
    const { status, body, headers } = this
    return Response.json(body, { status, headers })
  }
}

/** What Postgres reports about a refused statement. */
export interface PostgresError extends Error {
  code: string
  detail?: string
  hint?: string
  severity: string
  position?: string
}

export function isPostgresError(error: unknown): error is PostgresError {
  return error instanceof Error && 'severity' in error && 'code' in error
}

/** Whether Postgres refused a value of the request, such as a string with a null character. */
export const isInvalidValueError = (error: unknown): error is PostgresError =>
  isPostgresError(error) && error.code.startsWith('22')
