import type { Claims } from '../database'
import type { Backend } from '../server'
import { InvalidToken, readToken, signToken } from '../tokens'

import { invalidRequest, StorageError } from './storageError'

const UPLOAD_SECONDS = 2 * 3600

export function secondsOf(value: unknown): number {
  if (typeof value !== 'number' || !Number.isSafeInteger(value) || value < 1) {
    throw invalidRequest('expiresIn must be a whole number of seconds, at least 1')
  }
  return value
}

/** Returns a URL with which anybody can read one object for a limited time. */
export async function signRead(backend: Backend, key: string, seconds: number): Promise<string> {
  return `/object/sign/${key}?token=${await signToken({ url: key }, seconds, backend.secret)}`
}

/** Returns a URL for uploading one object, with the rights of the member who requested the URL. */
export async function signUpload(
  backend: Backend,
  key: string,
  caller: Claims,
  upsert: boolean,
): Promise<string> {
  const token = await signToken({ upload: key, caller, upsert }, UPLOAD_SECONDS, backend.secret)
  return `/object/upload/sign/${key}?token=${token}`
}

export async function assertReadSigned(backend: Backend, key: string, token: string | undefined) {
  const { url } = await openToken(backend, token)
  if (url !== key) throw invalidSignature()
}

export async function uploadGrant(backend: Backend, key: string, token: string | undefined) {
  const { upload, caller, upsert } = await openToken(backend, token)
  if (upload !== key) throw invalidSignature()
  return { caller: caller as Claims, upsert: upsert === true }
}

async function openToken(backend: Backend, token = '') {
  try {
    return await readToken(token, backend.secret)
  } catch (error) {
    if (!(error instanceof InvalidToken)) throw error
    if (!error.expired) throw invalidSignature()
    throw new StorageError(400, 'InvalidJWT', '"exp" claim timestamp check failed')
  }
}

const invalidSignature = () => new StorageError(400, 'InvalidSignature', 'Invalid signature')
