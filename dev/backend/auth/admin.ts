/*
 * Lets operators create users, set their passwords and delete them. A check of the role stands
 * before all routes, and each route then does its database work in a single `asOwner` call. Input
 * is read and passwords are hashed before that call, except for a new user's.
 */
import { Hono } from 'hono'

import type { Backend } from '../server'

import { AuthError } from './authError'
import { newPasswordHash } from './passwords'
import { emailField, fieldsOf, refuseOthers, requiredText, textField } from './requestBody'
import { requestClaims } from './sessions'
import { changePassword, createUser, requireUser, userByEmail } from './users'

/** Routes for operators, who send the service key. */
export function adminRoutes(backend: Backend): Hono {
  const { db } = backend
  const routes = new Hono()

  // Must stay above the routes, because Hono runs handlers in the order in which they are added.
  // Throwing before `next` keeps the request from reaching them.
  routes.use(async (c, next) => {
    const { role } = await requestClaims(c.req.raw, backend)
    if (role !== 'service_role') throw new AuthError(403, 'not_admin', 'User not allowed')
    await next()
  })

  routes.post('/users', async (c) => {
    const fields = await fieldsOf(c)
    refuseOthers(fields, ['id', 'email', 'password', 'email_confirm'])
    const email = emailField(fields)
    const password = textField(fields, 'password')
    const user = await db.asOwner(async (tx) => {
      // Looked up first, so that a duplicate gets a 422 with a code that clients can recognise.
      if (await userByEmail(tx, email)) {
        const message = 'A user with this email address has already been registered'
        throw new AuthError(422, 'email_exists', message)
      }
      // The password is optional: without one, nothing is hashed. Only a literal `true` confirms
      // the address; the text "true" doesn't.
      return createUser(tx, {
        id: textField(fields, 'id'),
        email,
        passwordHash: password && newPasswordHash(password),
        confirmed: fields.email_confirm === true,
      })
    })
    return c.json(user)
  })

  routes.put('/users/:id', async (c) => {
    const fields = await fieldsOf(c)
    refuseOthers(fields, ['password'])
    const hash = newPasswordHash(requiredText(fields, 'password'))
    const user = await db.asOwner(async (tx) => {
      const { id } = await requireUser(tx, c.req.param('id'))
      await changePassword(tx, id, hash)
      // Read again, so that the response shows the user after the change.
      return requireUser(tx, id)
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

  return routes
}
