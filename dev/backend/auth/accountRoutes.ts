/*
 * Serves the account of whoever sends the request: reading the user, signing out and managing
 * second factors. Each handler reads its input and leaves the rest to `asMember`, which finds the
 * member and runs the work on the database. Failures are thrown, not returned.
 */
import { Hono, type Context } from 'hono'

import type { Queries } from '../database'
import type { Backend } from '../server'

import { invalidInput } from './authError'
import { challengeFactor, enrolFactor, removeFactor, verifyFactor } from './factors'
import { fieldsOf } from './requestBody'
import {
  endSessions,
  isSignOutScope,
  requestClaims,
  signedInMember,
  type SignedInMember,
} from './sessions'

/** Routes with which signed-in members manage their own account. */
export function accountRoutes(backend: Backend): Hono {
  const routes = new Hono()

  // Reads the claims before it turns to the database. The member is then looked up with the same
  // `tx` that the work gets, so both belong to one `asOwner` call.
  async function asMember<T>(
    c: Context,
    work: (tx: Queries, member: SignedInMember) => Promise<T>,
  ) {
    const claims = await requestClaims(c.req.raw, backend)
    return backend.db.asOwner(async (tx) => work(tx, await signedInMember(tx, claims)))
  }

  // The lookup has already loaded the user, so no further query is needed here.
  routes.get('/user', async (c) => c.json(await asMember(c, async (_, { user }) => user)))

  routes.post('/logout', async (c) => {
    // Without a scope, a sign-out counts as `global`. An unknown scope is refused before any
    // session is touched.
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
