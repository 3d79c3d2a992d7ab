import { codeOf } from '@/lib/core/errors'

/** Postgres: not allowed, a constraint broken, a wrong argument, no such function, a rule's own words. */
const REFUSED = new Set(['42501', '23502', '23503', '23505', '23514', '22023', '42883', 'P0001'])
const TOKEN_REJECTED = new Set(['PGRST301', 'PGRST302', 'PGRST303'])
const NO_SUCH_PROCEDURE = 'PGRST202'

/**
 * Whether a failed write has certainly stored nothing. Every other failure may hide a success whose
 * reply was lost: a gateway's timeout looks like an error too.
 */
export function isDefiniteRefusal(error: unknown, status: number | undefined): boolean {
  const code = codeOf(error)
  if (typeof code !== 'string' || !status || status < 400 || status > 499) return false
  if (code === NO_SUCH_PROCEDURE) return status === 404
  if (TOKEN_REJECTED.has(code)) return status === 401
  return REFUSED.has(code)
}

/** Whether the row is there already: sent before, or by somebody else. */
export const isDuplicate = (error: unknown): boolean => codeOf(error) === '23505'
