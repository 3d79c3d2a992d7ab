import type { Backend } from '../server'
import { InvalidToken, readToken, signToken } from '../tokens'

import { invalidRequest, StorageError } from './storageError'

export function secondsOf(value: unknown): number {
  if (typeof value !== 'number' || !Number.isSafeInteger(value) || value < 1) {
    throw invalidRequest('expiresIn must be a whole number of seconds, at least 1')
  }
  return value
}

/** Returns a URL with which anybody can read one object for a limited time. */
export async function signAddress(backend: Backend, key: string, seconds: number): Promise<string> {
  return `/object/sign/${key}?token=${await signToken({ url: key }, seconds, backend.secret)}`
}

/** Throws unless the token is that of the object's signed URL. */
export async function assertSigned({ secret }: Backend, key: string, token = '') {
  const { url } = await readToken(token, secret).catch((error) => {
    if (!(error instanceof InvalidToken)) throw error
    if (!error.expired) throw invalidSignature()
    throw new StorageError(400, 'InvalidJWT', '"exp" claim timestamp check failed')
  })
  if (url !== key) throw invalidSignature()
}

const invalidSignature = () => new StorageError(400, 'InvalidSignature', 'Invalid signature')
