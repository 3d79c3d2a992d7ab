import { Hono } from 'hono'

import type { Backend } from '../server'

import { AuthError, invalidInput } from './authError'
import { newCode } from './mailedCodes'
import { newPasswordHash } from './passwords'
import { emailField, fieldsOf, objectField, requiredText, textField } from './requestBody'
import { requestClaims } from './sessions'
import { changeUser, confirmEmail, createUser, listUsers, requireUser, userByEmail } from './users'

const MAX_PER_PAGE = 1000

/** Routes for operators, who send the service key. */
export function adminRoutes(backend: Backend): Hono {
  const { db } = backend
  const routes = new Hono()

  routes.use(async (c, next) => {
    const { role } = await requestClaims(c.req.raw, backend)
    if (role !== 'service_role') throw new AuthError(403, 'not_admin', 'User not allowed')
    await next()
  })

  routes.get('/users', async (c) => {
    const page = Math.max(1, Number(c.req.query('page')) || 1)
    const perPage = Math.min(MAX_PER_PAGE, Math.max(1, Number(c.req.query('per_page')) || 50))
    const users = await db.asOwner((tx) => listUsers(tx, page, perPage))
    return c.json({ users, aud: 'authenticated' })
  })

  routes.post('/users', async (c) => {
    const fields = await fieldsOf(c)
    const email = emailField(fields)
    const password = textField(fields, 'password')
    const user = await db.asOwner(async (tx) => {
      if (await userByEmail(tx, email)) {
        const message = 'A user with this email address has already been registered'
        throw new AuthError(422, 'email_exists', message)
      }
      return createUser(tx, {
        id: textField(fields, 'id'),
        email,
        passwordHash: password && newPasswordHash(password),
        confirmed: fields.email_confirm === true,
        userMetadata: objectField(fields, 'user_metadata'),
        appMetadata: objectField(fields, 'app_metadata'),
      })
    })
    return c.json(user)
  })

  routes.get('/users/:id', async (c) =>
    c.json(await db.asOwner((tx) => requireUser(tx, c.req.param('id')))),
  )

  routes.put('/users/:id', async (c) => {
    const fields = await fieldsOf(c)
    const password = textField(fields, 'password')
    const user = await db.asOwner(async (tx) => {
      const { id } = await requireUser(tx, c.req.param('id'))
      if (fields.email_confirm === true) await confirmEmail(tx, id)
      return changeUser(tx, id, {
        passwordHash: password && newPasswordHash(password),
        userMetadata: objectField(fields, 'user_metadata'),
        appMetadata: objectField(fields, 'app_metadata'),
      })
    })
    return c.json(user)
  })

  routes.delete('/users/:id', async (c) => {
    await db.asOwner(async (tx) => {
      const { id } = await requireUser(tx, c.req.param('id'))
      await tx.query('delete from auth.users where id = $1', [id])
    })
    return c.json({})
  })

  routes.post('/generate_link', async (c) => {
    const fields = await fieldsOf(c)
    const type = requiredText(fields, 'type')
    if (!['signup', 'magiclink', 'recovery', 'invite'].includes(type)) {
      throw invalidInput(`Links of type ${type} are not available`)
    }
    const email = emailField(fields)
    const redirectTo = c.req.query('redirect_to') || backend.baseUrl
    return c.json(
      await db.asOwner(async (tx) => {
        const user = (await userByEmail(tx, email)) ?? (await createUser(tx, { email }))
        const { code, hash } = await newCode(tx, user)
        const query = new URLSearchParams({ token: hash, type, redirect_to: redirectTo })
        return {
          ...user,
          action_link: `${backend.baseUrl}/auth/v1/verify?${query}`,
          email_otp: code,
          hashed_token: hash,
          redirect_to: redirectTo,
          verification_type: type,
        }
      }),
    )
  })

  return routes
}
