/*
 * Turns a client's sign-in requests into accounts, codes and sessions. Where several helpers work
 * on one step, they share one owner transaction, so an error thrown by a later helper also undoes
 * the writes of the earlier ones. A mailed code goes out through `/otp` or `/signup` and comes
 * back through `/verify`, which trades it for a session. `/token` serves the other ways to a
 * session: a password, a refresh token, or the code that follows the account page of `/authorize`.
 */
import { Hono } from 'hono'

import { deliverCode } from '../mailbox'
import type { Backend } from '../server'

import { AuthError, invalidInput } from './authError'
import { assertMayMail, newCode, redeemCode } from './mailedCodes'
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
  type Fields,
} from './requestBody'
import { refreshSession, startSession, type SessionTokens } from './sessions'
import { confirmEmail, createUser, passwordHashOf, userByEmail } from './users'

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
      // Only a literal `false` refuses an unknown address. If the field is missing, the account is
      // created below.
      if (!user && fields.create_user === false) {
        throw new AuthError(422, 'otp_disabled', 'Signups not allowed for otp')
      }
      user ??= await createUser(tx, { email, userMetadata: objectField(fields, 'data') })
      // Throws inside the transaction, so a refused mail also takes back an account created just
      // above.
      await assertMayMail(tx, user)
      return newCode(tx, user)
    })
    // Runs after the transaction has ended, so a rollback never leaves a code in the mailbox.
    deliverCode(backend, email, 'Sign-in code', code)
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
    deliverCode(backend, email, 'Confirmation code', code)
    // Answers with the account but no session: the address is still unconfirmed, and the password
    // grant refuses it until `/verify` has run.
    return c.json(user)
  })

  routes.post('/verify', async (c) => {
    const fields = await fieldsOf(c)
    if (requiredText(fields, 'type') !== 'email') {
      throw invalidInput('The development backend verifies codes of the type email only')
    }
    const email = emailField(fields)
    const code = requiredText(fields, 'token')
    // Redeeming, confirming and starting the session succeed or fail together. If the session
    // can't be started, the code isn't used up.
    const session = await db.asOwner(async (tx) => {
      const userId = await redeemCode(tx, email, code)
      await confirmEmail(tx, userId)
      return startSession(tx, backend, userId, 'otp')
    })
    return c.json(session)
  })

  routes.post('/token', async (c) => {
    const fields = await fieldsOf(c)
    // Functions rather than promises, so that only the chosen grant runs and only its fields are
    // required.
    const grants: Record<string, () => Promise<SessionTokens>> = {
      password: () => signInWithPassword(backend, fields),
      refresh_token: () => refreshSession(backend, requiredText(fields, 'refresh_token')),
      pkce: () => db.asOwner((tx) => exchangeCode(tx, backend, fields)),
    }
    const grantType = c.req.query('grant_type') ?? ''
    // `Object.hasOwn` keeps inherited names such as `toString` from passing as a grant. A missing
    // `grant_type` becomes an empty string and is refused, too.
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
    // The posted form has to carry the request's parameters again, because they are read from its
    // fields here and not from the query.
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
    // An unknown address and a wrong password give the same error, so the answer doesn't tell
    // which accounts exist.
    if (!user || !passwordMatches(password, await passwordHashOf(tx, user.id))) {
      throw new AuthError(400, 'invalid_credentials', 'Invalid login credentials')
    }
    // Checked after the password, so only a caller who knows it learns that the address is
    // unconfirmed.
    if (!user.email_confirmed_at) {
      throw new AuthError(400, 'email_not_confirmed', 'Email not confirmed')
    }
    return startSession(tx, backend, user.id, 'password')
  })
}
