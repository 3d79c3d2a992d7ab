/*
 * Starts, renews, refreshes and ends sessions, and finds the member behind a request. The database
 * rows hold the truth: `issueTokens` reads the session's level and sign-in methods from them, so
 * changes must be written before it is called. Refresh tokens form a chain in which each exchange
 * revokes one token and records it as the `parent` of the next. Access tokens carry the session
 * id, and `signedInMember` looks that session up again, so ending a session also shuts out tokens
 * that have not expired yet.
 */
import { randomBytes, randomUUID } from 'node:crypto'

import type { Claims, Queries } from '../database'
import type { Backend } from '../server'
import {
  ACCESS_TOKEN_SECONDS,
  bearerToken,
  InvalidToken,
  readClaims,
  signAccessToken,
} from '../tokens'

import { AuthError } from './authError'
import { REFRESH_REUSE_SECONDS } from './settings'
import { requireUser, userById, type User } from './users'

/** How a session was signed in, as the token's `amr` claim names it. */
export type SignInMethod = 'otp' | 'password' | 'oauth' | 'totp'

/** What the client keeps as its session. */
export interface SessionTokens {
  access_token: string
  token_type: 'bearer'
  /**
   * A duration in seconds, whereas `expires_at` is a point in Unix time.
   */
  expires_in: number
  expires_at: number
  refresh_token: string
  user: User
}

interface RefreshToken {
  token: string
  /**
   * The token that was exchanged for this one, or null if the token came from a sign-in or a
   * renewal.
   */
  parent: string | null
  user_id: string
  session_id: string
  revoked: boolean
  /**
   * Computed by the query, not stored: true while the row's last change is less than
   * `REFRESH_REUSE_SECONDS` ago.
   */
  reusable: boolean
}

export interface SignedInMember {
  user: User
  sessionId: string
  aal: 'aal1' | 'aal2'
}

export async function startSession(
  tx: Queries,
  backend: Backend,
  userId: string,
  method: SignInMethod,
): Promise<SessionTokens> {
  const sessionId = randomUUID()
  await tx.query(`insert into auth.sessions (id, user_id, aal) values ($1, $2, 'aal1')`, [
    sessionId,
    userId,
  ])
  await tx.query('update auth.users set last_sign_in_at = now() where id = $1', [userId])
  // Must come before `issueTokens`, or the first access token would lack its sign-in method.
  await noteMethod(tx, sessionId, method)
  return issueTokens(tx, backend, userId, sessionId, await newRefreshToken(tx, userId, sessionId))
}

export async function noteMethod(tx: Queries, sessionId: string, method: SignInMethod) {
  // Using a method again in the same session only moves its time forward, so `amr` lists each
  // method once.
  await tx.query(
    `insert into auth.mfa_amr_claims (id, session_id, authentication_method, created_at, updated_at)
     values ($1, $2, $3, now(), now())
     on conflict (session_id, authentication_method) do update set updated_at = now()`,
    [randomUUID(), sessionId, method],
  )
}

/** Issues new tokens after a session's assurance level has changed. Revokes old refresh tokens. */
export async function renewSession(
  tx: Queries,
  backend: Backend,
  userId: string,
  sessionId: string,
): Promise<SessionTokens> {
  await revokeTokens(tx, sessionId)
  // The new token has no parent, so `refreshSession` won't hand it to a client that presents one
  // of the revoked tokens.
  return issueTokens(tx, backend, userId, sessionId, await newRefreshToken(tx, userId, sessionId))
}

/**
 * Exchanges a refresh token for new tokens. A refresh token that was used before ends the session,
 * unless it was used only seconds ago, or the client missed the response to its last refresh.
 */
export async function refreshSession(backend: Backend, token: string): Promise<SessionTokens> {
  const tokens = await backend.db.asOwner(async (tx) => {
    const presented = await findRefreshToken(tx, token)
    if (!presented) {
      const message = 'Invalid Refresh Token: Refresh Token Not Found'
      throw new AuthError(400, 'refresh_token_not_found', message)
    }
    const { user_id: userId, session_id: sessionId } = presented
    let next: string | undefined
    if (presented.revoked) {
      // Say A was exchanged for B. If A comes back while B is the active token, the client gets B
      // again, however late it is. If B has since been exchanged for C, the parent of C is B, so A
      // is accepted only while it is `reusable`. After that, or with no active token left, the
      // whole session loses its refresh tokens.
      const active = await activeRefreshToken(tx, sessionId)
      if (active?.parent === token) next = active.token
      else if (!active || !presented.reusable) {
        await revokeTokens(tx, sessionId)
        // Returning lets the transaction commit the revocation; the error follows outside.
        return null
      }
    }
    if (!next) {
      // Changes nothing if the token was already revoked. Its `updated_at` then stays as it was,
      // so repeated use can't stretch the reuse period.
      await revokeTokens(tx, sessionId, token)
      next = await newRefreshToken(tx, userId, sessionId, token)
    }
    await tx.query(
      `update auth.sessions set refreshed_at = now() at time zone 'utc', updated_at = now()
        where id = $1`,
      [sessionId],
    )
    return issueTokens(tx, backend, userId, sessionId, next)
  })
  // Thrown outside the transaction, which would otherwise roll back the revocation.
  if (!tokens) {
    throw new AuthError(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
  }
  return tokens
}

const REFRESH_TOKEN = `
  select token, parent, user_id, session_id::text, revoked,
         updated_at > now() - make_interval(secs => ${REFRESH_REUSE_SECONDS}) as reusable
    from auth.refresh_tokens`

async function findRefreshToken(tx: Queries, token: string): Promise<RefreshToken | undefined> {
  const { rows } = await tx.query<RefreshToken>(`${REFRESH_TOKEN} where token = $1`, [token])
  return rows[0]
}

async function activeRefreshToken(tx: Queries, id: string): Promise<RefreshToken | undefined> {
  // A reused token can leave several active tokens in a session; the highest id is the newest.
  const { rows } = await tx.query<RefreshToken>(
    `${REFRESH_TOKEN} where session_id = $1 and not revoked order by id desc limit 1`,
    [id],
  )
  return rows[0]
}

async function newRefreshToken(tx: Queries, userId: string, sessionId: string, parent?: string) {
  // 12 random bytes become 16 base64url characters, with no padding.
  const token = randomBytes(12).toString('base64url')
  await tx.query(
    `insert into auth.refresh_tokens (token, user_id, session_id, parent, revoked)
     values ($1, $2, $3, $4, false)`,
    [token, userId, sessionId, parent ?? null],
  )
  return token
}

/** Ends all refresh tokens of a session, or one of them. */
async function revokeTokens(tx: Queries, sessionId: string, token?: string) {
  // Without a token, `coalesce` compares the column with itself, so every active token of the
  // session matches.
  await tx.query(
    `update auth.refresh_tokens set revoked = true, updated_at = now()
      where session_id = $1 and not revoked and token = coalesce($2, token)`,
    [sessionId, token ?? null],
  )
}

async function issueTokens(
  tx: Queries,
  backend: Backend,
  userId: string,
  sessionId: string,
  refreshToken: string,
): Promise<SessionTokens> {
  const user = await requireUser(tx, userId)
  // Lists the methods with the latest first, their times in whole Unix seconds. `amr` is null if
  // the session has none.
  const { rows } = await tx.query<{ aal: string; amr: { method: string; timestamp: number }[] }>(
    `select s.aal::text, (
              select jsonb_agg(jsonb_build_object(
                       'method', a.authentication_method,
                       'timestamp', extract(epoch from a.updated_at)::bigint
                     ) order by a.updated_at desc)
                from auth.mfa_amr_claims a where a.session_id = s.id
            ) as amr
       from auth.sessions s where s.id = $1`,
    [sessionId],
  )
  const claims: Claims = {
    iss: `${backend.baseUrl}/auth/v1`,
    sub: user.id,
    aud: user.aud,
    role: 'authenticated',
    email: user.email,
    phone: '',
    app_metadata: user.app_metadata,
    user_metadata: user.user_metadata,
    aal: rows[0]?.aal,
    amr: rows[0]?.amr,
    session_id: sessionId,
    is_anonymous: false,
  }
  return {
    access_token: await signAccessToken(claims, backend.secret),
    token_type: 'bearer',
    expires_in: ACCESS_TOKEN_SECONDS,
    expires_at: Math.floor(Date.now() / 1000) + ACCESS_TOKEN_SECONDS,
    refresh_token: refreshToken,
    user,
  }
}

/** The claims of the token that an auth request must carry. */
export async function requestClaims(request: Request, backend: Backend): Promise<Claims> {
  const token = bearerToken(request)
  if (!token) {
    throw new AuthError(401, 'no_authorization', 'This endpoint requires a valid Bearer token')
  }
  try {
    return await readClaims(token, backend.secret)
  } catch (error) {
    // Only a bad token becomes a 403; other failures pass through unchanged.
    if (!(error instanceof InvalidToken)) throw error
    const reason = error.expired ? 'token is expired' : 'signature is invalid'
    throw new AuthError(403, 'bad_jwt', `invalid JWT: unable to verify signature, ${reason}`)
  }
}

/** Returns the member who sent a request. Throws if the token's session has ended. */
export async function signedInMember(tx: Queries, claims: Claims): Promise<SignedInMember> {
  if (!claims.sub) throw new AuthError(403, 'bad_jwt', 'invalid claim: missing sub claim')
  const user = await userById(tx, claims.sub)
  if (!user) {
    throw new AuthError(403, 'user_not_found', 'User from sub claim in JWT does not exist')
  }
  // Takes the level from the session's row, not from the token's claim, so a raised or lowered
  // level counts at once, even with an older access token.
  const { rows } = await tx.query<{ id: string; aal: 'aal1' | 'aal2' }>(
    'select id::text, aal::text from auth.sessions where id::text = $1 and user_id = $2',
    [claims.session_id, user.id],
  )
  if (!rows[0]) {
    const message = 'Session from session_id claim in JWT does not exist'
    throw new AuthError(403, 'session_not_found', message)
  }
  return { user, sessionId: rows[0].id, aal: rows[0].aal }
}

/**
 * Each condition mentions both parameters because `endSessions` always passes two, and Postgres
 * refuses a parameter count that differs from the statement's. For `global`, the test of `$2` is
 * there only for that and holds for any session id.
 */
const ENDED_SESSIONS = {
  global: 'user_id = $1 and $2::text is not null',
  local: 'user_id = $1 and id::text = $2',
  others: 'user_id = $1 and id::text <> $2',
} as const

export type SignOutScope = keyof typeof ENDED_SESSIONS

/**
 * The scope picks a piece of SQL text, so a scope from a request has to pass this check first.
 * `hasOwn` refuses inherited names such as `toString`.
 */
export const isSignOutScope = (scope: string): scope is SignOutScope =>
  Object.hasOwn(ENDED_SESSIONS, scope)

export async function endSessions(
  tx: Queries,
  { user, sessionId }: SignedInMember,
  scope: SignOutScope,
) {
  await tx.query(`delete from auth.sessions where ${ENDED_SESSIONS[scope]}`, [user.id, sessionId])
}
