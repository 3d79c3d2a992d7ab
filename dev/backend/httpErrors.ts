/** An answer with an error status and a JSON body, thrown from anywhere below a route. */
export class HttpError extends Error {
  constructor(
    readonly status: number,
    readonly body: Record<string, unknown>,
    readonly headers: Record<string, string> = {},
  ) {
    super(typeof body.message === 'string' ? body.message : `HTTP ${status}`)
  }

  toResponse(): Response {
    return Response.json(this.body, { status: this.status, headers: this.headers })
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
