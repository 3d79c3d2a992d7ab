/*
 * Turns the raw parts of a storage request, its token, JSON body and list of paths, into checked
 * values, or throws.
 */
import type { Context } from 'hono'

import type { Claims } from '../database'
import type { Backend } from '../server'
import { bearerToken, readClaims } from '../tokens'

import { invalidRequest } from './storageError'

/** Returns the caller of a request. Throws `InvalidToken`, which `storageErrorResponse` handles. */
export async function storageCaller(c: Context, backend: Backend): Promise<Claims> {
  // A bearer token wins over the `apikey` header. A bad token throws and doesn't fall back to
  // `anon`.
  const token = bearerToken(c.req.raw) ?? c.req.header('apikey')
  return token ? readClaims(token, backend.secret) : { role: 'anon' }
}

export async function jsonBody(c: Context): Promise<Record<string, unknown>> {
  // Unreadable JSON becomes null, so it gets the same error as a body of the wrong shape.
  const body: unknown = await c.req.json().catch(() => null)
  if (typeof body !== 'object' || body === null || Array.isArray(body)) {
    throw invalidRequest('The body must be a JSON object')
  }
  return body as Record<string, unknown>
}

const MAX_NAMES = 1000

export function namesOf(value: unknown): string[] {
  if (!Array.isArray(value) || !value.every((each) => typeof each === 'string')) {
    throw invalidRequest('A list of paths is expected')
  }
  if (!value.length || value.length > MAX_NAMES) {
    throw invalidRequest(`The list must have 1 to ${MAX_NAMES} paths`)
  }
  return value
}
