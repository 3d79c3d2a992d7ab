import { Hono } from 'hono'

import { deliverCode } from '../mailbox'
import type { Backend } from '../server'

import { AuthError, invalidInput } from './authError'
import { assertMayMail, newCode, redeemCode, redeemHash } from './mailedCodes'
import { newPasswordHash, passwordMatches } from './passwords'
import {
  acceptAccount,
  accountChoices,
  accountPage,
  exchangeCode,
  providerRequest,
} from './providers'
import {
  emailField,
  fieldsOf,
  objectField,
  requireCaptcha,
  requiredText,
  textField,
  type Fields,
} from './requestBody'
import { refreshSession, startSession, type SessionTokens } from './sessions'
import { confirmEmail, createUser, passwordHashOf, userByEmail } from './users'

/** The types that the client gives to sign-in codes. Any code works with any of them. */
const CODE_TYPES = ['email', 'signup', 'magiclink', 'recovery', 'invite']

/** Routes for signing in by mailed code, password or provider, and for refreshing the session. */
export function signInRoutes(backend: Backend): Hono {
  const { db } = backend
  const routes = new Hono()

  routes.post('/otp', async (c) => {
    const fields = await fieldsOf(c)
    requireCaptcha(fields)
    const email = emailField(fields)
    const code = await db.asOwner(async (tx) => {
      let user = await userByEmail(tx, email)
      if (!user && fields.create_user === false) {
        throw new AuthError(422, 'otp_disabled', 'Signups not allowed for otp')
      }
      user ??= await createUser(tx, { email, userMetadata: objectField(fields, 'data') })
      await assertMayMail(tx, user)
      return newCode(tx, user)
    })
    deliverCode(backend, email, 'Sign-in code', code.code)
    return c.json({})
  })

  routes.post('/signup', async (c) => {
    const fields = await fieldsOf(c)
    requireCaptcha(fields)
    const email = emailField(fields)
    const passwordHash = newPasswordHash(requiredText(fields, 'password'))
    const { user, code } = await db.asOwner(async (tx) => {
      if (await userByEmail(tx, email)) {
        throw new AuthError(422, 'user_already_exists', 'User already registered')
      }
      const userMetadata = objectField(fields, 'data')
      const created = await createUser(tx, { email, passwordHash, userMetadata })
      return { user: created, code: await newCode(tx, created) }
    })
    deliverCode(backend, email, 'Confirmation code', code.code)
    return c.json(user)
  })

  routes.post('/resend', async (c) => {
    const fields = await fieldsOf(c)
    requireCaptcha(fields)
    const email = emailField(fields)
    const code = await db.asOwner(async (tx) => {
      const user = await userByEmail(tx, email)
      // The response is the same as for a known address: it must not reveal who has an account.
      if (!user || user.email_confirmed_at) return null
      await assertMayMail(tx, user)
      return newCode(tx, user)
    })
    if (code) deliverCode(backend, email, 'Confirmation code', code.code)
    return c.json({})
  })

  async function verify(redeem: (tx: Parameters<typeof redeemHash>[0]) => Promise<string>) {
    return db.asOwner(async (tx) => {
      const userId = await redeem(tx)
      await confirmEmail(tx, userId)
      return startSession(tx, backend, userId, 'otp')
    })
  }

  routes.post('/verify', async (c) => {
    const fields = await fieldsOf(c)
    if (!CODE_TYPES.includes(requiredText(fields, 'type'))) {
      throw invalidInput('Unsupported verification type')
    }
    const hash = textField(fields, 'token_hash')
    if (hash) return c.json(await verify((tx) => redeemHash(tx, hash)))
    const email = emailField(fields)
    const code = requiredText(fields, 'token')
    return c.json(await verify((tx) => redeemCode(tx, email, code)))
  })

  // A link from `/admin/generate_link`, opened in a browser.
  routes.get('/verify', async (c) => {
    const redirectTo = c.req.query('redirect_to') || backend.baseUrl
    const session = await verify((tx) => redeemHash(tx, c.req.query('token') ?? ''))
    return c.redirect(`${redirectTo}#${sessionFragment(session)}`)
  })

  routes.post('/token', async (c) => {
    const fields = await fieldsOf(c)
    const grants: Record<string, () => Promise<SessionTokens>> = {
      password: () => signInWithPassword(backend, fields),
      refresh_token: () => refreshSession(backend, requiredText(fields, 'refresh_token')),
      pkce: () => db.asOwner((tx) => exchangeCode(tx, backend, fields)),
    }
    const grantType = c.req.query('grant_type') ?? ''
    const grant = Object.hasOwn(grants, grantType) ? grants[grantType] : undefined
    if (!grant) throw invalidInput('unsupported_grant_type')
    return c.json(await grant())
  })

  routes.get('/authorize', async (c) => {
    const request = providerRequest(c.req.query(), backend)
    return c.html(accountPage(request, await db.asOwner(accountChoices)))
  })

  routes.post('/authorize', async (c) => {
    const form: Fields = await c.req.parseBody()
    const request = providerRequest(form, backend)
    const email = emailField(form)
    return c.redirect(await db.asOwner((tx) => acceptAccount(tx, request, email)))
  })

  return routes
}

async function signInWithPassword(backend: Backend, fields: Fields): Promise<SessionTokens> {
  requireCaptcha(fields)
  const email = emailField(fields)
  const password = requiredText(fields, 'password')
  return backend.db.asOwner(async (tx) => {
    const user = await userByEmail(tx, email)
    if (!user || !passwordMatches(password, await passwordHashOf(tx, user.id))) {
      throw new AuthError(400, 'invalid_credentials', 'Invalid login credentials')
    }
    if (!user.email_confirmed_at) {
      throw new AuthError(400, 'email_not_confirmed', 'Email not confirmed')
    }
    return startSession(tx, backend, user.id, 'password')
  })
}

const sessionFragment = ({ user: _, ...tokens }: SessionTokens) =>
  new URLSearchParams(Object.entries(tokens).map(([name, value]) => [name, String(value)]))
