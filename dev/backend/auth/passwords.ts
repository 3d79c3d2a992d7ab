/*
 * Hashes new passwords with scrypt and checks given ones against the stored text, which joins
 * scheme, salt and key with colons.
 */
import { randomBytes, scryptSync, timingSafeEqual } from 'node:crypto'

import { AuthError } from './authError'

const MIN_LENGTH = 6
const KEY_BYTES = 32

/** Hashes a password for `auth.users.encrypted_password`, in a format of this backend only. */
function hashPassword(password: string): string {
  const salt = randomBytes(16)
  return `scrypt:${salt.toString('hex')}:${scryptSync(password, salt, KEY_BYTES).toString('hex')}`
}

export function passwordMatches(password: string, hash: string | null): boolean {
  const [kind, salt, key] = (hash ?? '').split(':')
  // A null hash, or one in another format, matches no password.
  if (kind !== 'scrypt' || !salt || !key) return false
  const expected = Buffer.from(key, 'hex')
  // Derives as many bytes as the stored key has, because `timingSafeEqual` throws on unequal
  // lengths.
  return timingSafeEqual(scryptSync(password, Buffer.from(salt, 'hex'), expected.length), expected)
}

export function newPasswordHash(password: string): string {
  if (password.length < MIN_LENGTH) {
    const message = `Password should be at least ${MIN_LENGTH} characters.`
    throw new AuthError(422, 'weak_password', message)
  }
  return hashPassword(password)
}
