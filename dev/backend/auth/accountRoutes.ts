import { Hono, type Context } from 'hono'

import type { Queries } from '../database'
import type { Backend } from '../server'

import { AuthError, invalidInput } from './authError'
import { challengeFactor, enrolFactor, removeFactor, verifyFactor } from './factors'
import { newPasswordHash, passwordMatches } from './passwords'
import { fieldsOf, objectField, textField } from './requestBody'
import {
  endSessions,
  isSignOutScope,
  requestClaims,
  signedInMember,
  type SignedInMember,
} from './sessions'
import { changeUser, hasVerifiedFactor, passwordHashOf } from './users'

/** Routes with which signed-in members manage their own account. */
export function accountRoutes(backend: Backend): Hono {
  const routes = new Hono()

  async function asMember<T>(
    c: Context,
    work: (tx: Queries, member: SignedInMember) => Promise<T>,
  ) {
    const claims = await requestClaims(c.req.raw, backend)
    return backend.db.asOwner(async (tx) => work(tx, await signedInMember(tx, claims)))
  }

  routes.get('/user', async (c) => c.json(await asMember(c, async (_, { user }) => user)))

  routes.put('/user', async (c) => {
    const fields = await fieldsOf(c)
    const email = textField(fields, 'email')
    const password = textField(fields, 'password')
    const changed = await asMember(c, async (tx, { user, aal }) => {
      if (email && email.toLowerCase() !== user.email) {
        throw invalidInput('The development backend does not change email addresses')
      }
      if (password && aal !== 'aal2' && hasVerifiedFactor(user)) {
        const message = 'AAL2 session is required to update email or password when MFA is enabled.'
        throw new AuthError(401, 'insufficient_aal', message)
      }
      if (password && passwordMatches(password, await passwordHashOf(tx, user.id))) {
        const message = 'New password should be different from the old password.'
        throw new AuthError(422, 'same_password', message)
      }
      return changeUser(tx, user.id, {
        passwordHash: password && newPasswordHash(password),
        userMetadata: objectField(fields, 'data'),
      })
    })
    return c.json(changed)
  })

  routes.post('/logout', async (c) => {
    const scope = c.req.query('scope') ?? 'global'
    if (!isSignOutScope(scope)) throw invalidInput(`Unsupported logout scope "${scope}"`)
    await asMember(c, (tx, member) => endSessions(tx, member, scope))
    return c.body(null, 204)
  })

  routes.post('/factors', async (c) => {
    const fields = await fieldsOf(c)
    return c.json(await asMember(c, (tx, member) => enrolFactor(tx, member, fields)))
  })

  routes.post('/factors/:id/challenge', async (c) =>
    c.json(await asMember(c, (tx, member) => challengeFactor(tx, member, c.req.param('id')))),
  )

  routes.post('/factors/:id/verify', async (c) => {
    const fields = await fieldsOf(c)
    const verify = (tx: Queries, member: SignedInMember) =>
      verifyFactor(tx, backend, member, c.req.param('id'), fields)
    return c.json(await asMember(c, verify))
  })

  routes.delete('/factors/:id', async (c) =>
    c.json(await asMember(c, (tx, member) => removeFactor(tx, member, c.req.param('id')))),
  )

  return routes
}
