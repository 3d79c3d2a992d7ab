/*
 * Enrols, challenges, verifies and removes TOTP factors, the second step that lifts a session from
 * `aal1` to `aal2`. A factor starts as `unverified` with a fresh secret; the client then opens a
 * challenge and sends its id back with a code from the authenticator. The steps share state only
 * through database rows, written through the `tx` they are given. `findFactor` ties a factor id to
 * the signed-in member, so another member's factor is simply not found.
 */
import { randomUUID } from 'node:crypto'

import { Secret, TOTP } from 'otpauth'
import { toQR } from 'toqr'

import type { Queries } from '../database'
import type { Backend } from '../server'

import { AuthError, invalidInput } from './authError'
import { requiredText, textField, type Fields } from './requestBody'
import { noteMethod, renewSession, type SessionTokens, type SignedInMember } from './sessions'
import { CHALLENGE_SECONDS } from './settings'
import { hasVerifiedFactor } from './users'

interface StoredFactor {
  id: string
  status: 'verified' | 'unverified'
  secret: string
}

export async function enrolFactor(tx: Queries, { user, aal }: SignedInMember, fields: Fields) {
  if (textField(fields, 'factor_type') !== 'totp') {
    throw invalidInput('factor_type needs to be totp')
  }
  const name = textField(fields, 'friendly_name') ?? ''
  const factors = user.factors ?? []
  // An empty name skips this check, so factors without a name don't conflict with each other here.
  if (name && factors.some((factor) => factor.friendly_name === name)) {
    throw new AuthError(
      422,
      'mfa_factor_name_conflict',
      `A factor with the friendly name "${name}" for this user already exists`,
    )
  }
  // Without this, a session that has passed only the first step could enrol a factor of its own
  // and reach `aal2` with that.
  if (aal !== 'aal2' && hasVerifiedFactor(user)) {
    throw new AuthError(403, 'insufficient_aal', 'AAL2 required to enroll a new factor')
  }

  const id = randomUUID()
  // 20 random bytes are 160 bits, which base32 writes as 32 characters.
  const secret = new Secret({ size: 20 })
  // Without a name from the client, the hosted service takes the host of the site URL.
  const issuer = textField(fields, 'issuer') ?? '127.0.0.1'
  const uri = new TOTP({ issuer, label: user.email, secret }).toString()
  await tx.query(
    `insert into auth.mfa_factors
       (id, user_id, friendly_name, factor_type, status, secret, created_at, updated_at)
     values ($1, $2, $3, 'totp', 'unverified', $4, now(), now())`,
    [id, user.id, name, secret.base32],
  )
  return {
    id,
    type: 'totp',
    friendly_name: name,
    totp: { qr_code: qrImage(uri), secret: secret.base32, uri },
  }
}

export async function challengeFactor(tx: Queries, member: SignedInMember, factorId: string) {
  const factor = await findFactor(tx, member, factorId)
  const id = randomUUID()
  await tx.query(
    `insert into auth.mfa_challenges (id, factor_id, created_at, ip_address)
     values ($1, $2, now(), '127.0.0.1')`,
    [id, factor.id],
  )
  return { id, type: 'totp', expires_at: Math.floor(Date.now() / 1000) + CHALLENGE_SECONDS }
}

/** A right code raises the session to `aal2` and ends the member's sessions at `aal1`. */
export async function verifyFactor(
  tx: Queries,
  backend: Backend,
  member: SignedInMember,
  factorId: string,
  fields: Fields,
): Promise<SessionTokens> {
  const { user, sessionId } = member
  const factor = await findFactor(tx, member, factorId)
  const challengeId = requiredText(fields, 'challenge_id')
  // Checks and claims the challenge in one statement: it must belong to this factor, be unused and
  // be younger than `CHALLENGE_SECONDS`. Once `verified_at` is set, the same id matches no row.
  // Comparing the id as text makes a malformed id a miss instead of a cast error.
  const challenge = await tx.query(
    `update auth.mfa_challenges set verified_at = now()
      where id::text = $1 and factor_id = $2 and verified_at is null
        and created_at > now() - make_interval(secs => $3)
      returning id`,
    [challengeId, factor.id, CHALLENGE_SECONDS],
  )
  if (!challenge.rows.length) {
    const message = `MFA challenge ${challengeId} has expired, verify against another challenge`
    throw new AuthError(422, 'mfa_challenge_expired', message)
  }
  const totp = new TOTP({ secret: Secret.fromBase32(factor.secret) })
  // `validate` returns an offset in periods, so 0 is a match and only null is a failure. `window:
  // 1` also accepts the neighbouring periods: with the default of 30 seconds, a code shown at
  // 12:00:00 still works at 12:00:59.
  if (totp.validate({ token: requiredText(fields, 'code'), window: 1 }) === null) {
    throw new AuthError(422, 'mfa_verification_failed', 'Invalid TOTP code entered')
  }

  await tx.query(
    `update auth.mfa_factors set status = 'verified', updated_at = now() where id = $1`,
    [factor.id],
  )
  // Must follow the update above, or this factor would be deleted along with the unfinished
  // enrolments.
  await tx.query(`delete from auth.mfa_factors where user_id = $1 and status = 'unverified'`, [
    user.id,
  ])
  await tx.query(
    `update auth.sessions set aal = 'aal2', factor_id = $2, updated_at = now() where id = $1`,
    [sessionId, factor.id],
  )
  // The current session survives because it was set to `aal2` just before.
  await tx.query(`delete from auth.sessions where user_id = $1 and aal = 'aal1'`, [user.id])
  await noteMethod(tx, sessionId, 'totp')
  // Comes last because the new access token takes its `aal` and `amr` from the rows written above.
  return renewSession(tx, backend, user.id, sessionId)
}

export async function removeFactor(tx: Queries, member: SignedInMember, factorId: string) {
  const factor = await findFactor(tx, member, factorId)
  if (factor.status === 'verified' && member.aal !== 'aal2') {
    throw new AuthError(422, 'insufficient_aal', 'AAL2 required to unenroll verified factor')
  }
  await tx.query('delete from auth.mfa_factors where id = $1', [factor.id])
  // Sessions that were verified by this factor fall back to `aal1` with their next access token.
  await tx.query(
    `delete from auth.mfa_amr_claims where authentication_method = 'totp'
        and session_id in (select id from auth.sessions where factor_id = $1)`,
    [factor.id],
  )
  // Must follow the delete above, which finds the sessions by their `factor_id`.
  await tx.query(`update auth.sessions set aal = 'aal1', factor_id = null where factor_id = $1`, [
    factor.id,
  ])
  return { id: factor.id }
}

async function findFactor(
  tx: Queries,
  { user }: SignedInMember,
  id: string,
): Promise<StoredFactor> {
  const { rows } = await tx.query<StoredFactor>(
    `select id::text, status::text, secret from auth.mfa_factors
      where id::text = $1 and user_id = $2`,
    [id, user.id],
  )
  if (!rows[0]) throw new AuthError(404, 'mfa_factor_not_found', 'Factor not found')
  return rows[0]
}

/** The QR code as SVG markup. Like the hosted service, draws every module as a square. */
function qrImage(text: string): string {
  const SIDE = 3
  const QUIET = 4
  const modules = toQR(text)
  // The modules come as one flat list, row by row, of a square: 441 modules make a side of 21.
  const size = Math.sqrt(modules.length)
  const squares = Array.from(modules, (on, i) => {
    // With a side of 21, module 22 is in column 1 of row 1, so x and y are both (1 + 4) * 3 = 15.
    const x = ((i % size) + QUIET) * SIDE
    const y = (Math.floor(i / size) + QUIET) * SIDE
    const style = `fill:${on ? 'black' : 'white'};stroke:none`
    return `<rect x="${x}" y="${y}" width="${SIDE}" height="${SIDE}" style="${style}" />\n`
  })
  // The quiet zone counts on both sides: a side of 21 gives (21 + 8) * 3 = 87.
  const whole = (size + 2 * QUIET) * SIDE
  return (
    `<?xml version="1.0"?>\n<svg width="${whole}" height="${whole}"\n` +
    `     xmlns="http://www.w3.org/2000/svg">\n${squares.join('')}</svg>\n`
  )
}
