import type { Context } from 'hono'

import { isInvalidValueError } from '../httpErrors'
import { InvalidToken } from '../tokens'

/** An error in the format of the storage service, which sends `status` in the body. */
export class StorageError extends Error {
  constructor(
    readonly status: number,
    readonly kind: string,
    message: string,
  ) {
    super(message)
  }
}

export const objectNotFound = () => new StorageError(404, 'not_found', 'Object not found')

export const invalidRequest = (message: string) => new StorageError(400, 'invalid_request', message)

/** The body contains the real status. The response itself has status 400 for all client errors. */
export function storageErrorResponse(error: Error, c: Context): Response {
  const { status, kind, message } = asStorageError(error)
  const body = { statusCode: String(status), error: kind, message }
  return c.json(body, status >= 500 ? 500 : 400)
}

function asStorageError(error: Error): StorageError {
  if (error instanceof StorageError) return error
  if (error instanceof InvalidToken) {
    const message = error.expired ? '"exp" claim timestamp check failed' : 'invalid JWT'
    return new StorageError(403, 'Unauthorized', message)
  }
  if (isInvalidValueError(error)) return invalidRequest(error.message)
  const code = 'code' in error && typeof error.code === 'string' ? error.code : ''
  // Clients get little more than the code. The full reason is logged for the developer.
  if (code) console.warn(`The database refused a storage request: ${error.message} (${code})`)
  switch (code) {
    case '42501':
      return new StorageError(403, 'Unauthorized', 'new row violates row-level security policy')
    case '23505':
      return new StorageError(409, 'Duplicate', 'The resource already exists')
    case '23503':
      return new StorageError(404, 'not_found', 'The related resource does not exist')
    case '':
      console.error(error)
      return new StorageError(500, 'Internal', 'Internal Server Error')
    default:
      return new StorageError(500, 'DatabaseError', `database error, code: ${code}`)
  }
}
