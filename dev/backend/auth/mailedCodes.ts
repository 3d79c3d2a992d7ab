import { createHash, randomInt } from 'node:crypto'

import type { Queries } from '../database'

import { AuthError } from './authError'
import { CODE_SECONDS, RESEND_SECONDS } from './settings'
import type { User } from './users'

/** An account's codes also confirm its email address, until that is confirmed. */
type CodeKind = 'confirmation' | 'recovery'

const kindFor = (user: User): CodeKind => (user.email_confirmed_at ? 'recovery' : 'confirmation')

/** The column for each kind. The names go into SQL text, so they must never come from a request. */
const SENT_AT = { confirmation: 'confirmation_sent_at', recovery: 'recovery_sent_at' } as const

const hashCode = (email: string, code: string) =>
  createHash('sha224')
    .update(email.toLowerCase() + code)
    .digest('hex')

/** Creates a code for an account. Its earlier codes stop working. */
export async function newCode(tx: Queries, user: User): Promise<string> {
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const kind = kindFor(user)
  await tx.query(`delete from auth.one_time_tokens where user_id = $1`, [user.id])
  await tx.query(
    `insert into auth.one_time_tokens (user_id, token_type, token_hash, relates_to, created_at)
     values ($1, $2::text::auth.one_time_token_type, $3, $4, now() at time zone 'utc')`,
    [user.id, `${kind}_token`, hashCode(user.email, code), user.email],
  )
  await tx.query(`update auth.users set ${SENT_AT[kind]} = now() where id = $1`, [user.id])
  return code
}

/** Refuses a second code of a kind within a minute. The app reads the seconds in the message. */
export async function assertMayMail(tx: Queries, user: User) {
  const { rows } = await tx.query<{ wait: number | null }>(
    `select ceil($2::int - extract(epoch from now() - ${SENT_AT[kindFor(user)]}))::int as wait
       from auth.users where id = $1`,
    [user.id, RESEND_SECONDS],
  )
  const wait = rows[0]?.wait ?? 0
  if (wait <= 0) return
  throw new AuthError(
    429,
    'over_email_send_rate_limit',
    `For security purposes, you can only request this after ${wait} seconds.`,
  )
}

/** Uses up a code and returns its user's id. Wrong, expired and used codes get the same error. */
export async function redeemCode(tx: Queries, email: string, code: string): Promise<string> {
  const { rows } = await tx.query<{ user_id: string }>(
    `delete from auth.one_time_tokens
      where token_hash = $1 and created_at > (now() at time zone 'utc') - make_interval(secs => $2)
      returning user_id::text`,
    [hashCode(email, code), CODE_SECONDS],
  )
  if (!rows[0]) throw new AuthError(403, 'otp_expired', 'Token has expired or is invalid')
  return rows[0].user_id
}
