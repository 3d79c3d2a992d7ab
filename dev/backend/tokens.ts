import { HTTPException } from 'hono/http-exception'
import { errors, jwtVerify, SignJWT } from 'jose'

import type { Claims } from './database'
import type { Backend } from './server'

export const ACCESS_TOKEN_SECONDS = 3600

/** Claims of the project keys. They are constant, so that a secret always gives the same keys. */
const PROJECT = 'localdevelopmentonly'
const KEYS_ISSUED_AT = 1_700_000_000
const KEYS_EXPIRE_AT = 2_015_360_000

const ROLES: readonly unknown[] = ['anon', 'authenticated', 'service_role']

export class InvalidToken extends Error {
  constructor(readonly expired: boolean) {
    super(expired ? 'JWT expired' : 'JWT could not be verified')
  }
}

export const anonKey = (secret: string): Promise<string> => projectKey('anon', secret)

export const serviceKey = (secret: string): Promise<string> => projectKey('service_role', secret)

function projectKey(role: Claims['role'], secret: string): Promise<string> {
  const claims = { iss: 'supabase', ref: PROJECT, role, iat: KEYS_ISSUED_AT, exp: KEYS_EXPIRE_AT }
  return sign(new SignJWT(claims), secret)
}

export function signAccessToken(claims: Claims, secret: string): Promise<string> {
  return signToken(claims, ACCESS_TOKEN_SECONDS, secret)
}

export function signToken(
  claims: Record<string, unknown>,
  seconds: number,
  secret: string,
): Promise<string> {
  const now = Math.floor(Date.now() / 1000)
  return sign(new SignJWT({ ...claims, iat: now, exp: now + seconds }), secret)
}

const sign = (token: SignJWT, secret: string): Promise<string> =>
  token.setProtectedHeader({ alg: 'HS256', typ: 'JWT' }).sign(keyOf(secret))

const keyOf = (secret: string) => new TextEncoder().encode(secret)

/** Returns a token's claims. Throws `InvalidToken` if it is expired or not signed with `secret`. */
export async function readToken(token: string, secret: string): Promise<Record<string, unknown>> {
  try {
    return (await jwtVerify(token, keyOf(secret), { algorithms: ['HS256'] })).payload
  } catch (error) {
    throw new InvalidToken(error instanceof errors.JWTExpired)
  }
}

/** The claims of a member's token or a project key. */
export async function readClaims(token: string, secret: string): Promise<Claims> {
  const claims = await readToken(token, secret)
  // Tokens in signed URLs are signed with the same secret, but have no role. They must not work as
  // access tokens.
  if (!ROLES.includes(claims.role)) throw new InvalidToken(false)
  return claims as Claims
}

export function bearerToken(request: Request): string | undefined {
  return /^Bearer\s+(\S+)$/i.exec(request.headers.get('authorization') ?? '')?.[1]
}

/** Who sends a request: the member of its token, else the role of its project key, else `anon`. */
export async function callerOf(request: Request, backend: Backend): Promise<Claims> {
  const token = bearerToken(request) ?? request.headers.get('apikey')
  if (!token) return { role: 'anon' }
  try {
    return await readClaims(token, backend.secret)
  } catch (error) {
    if (!(error instanceof InvalidToken)) throw error
    const code = error.expired ? 'PGRST303' : 'PGRST301'
    throw new HTTPException(401, {
      message: error.message,
      cause: error,
      res: Response.json(
        { code, details: null, hint: null, message: error.message },
        { status: 401, headers: { 'WWW-Authenticate': 'Bearer error="invalid_token"' } },
      ),
    })
  }
}
