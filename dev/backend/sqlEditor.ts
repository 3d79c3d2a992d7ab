import { Hono } from 'hono'

import type { Backend } from './server'
import { callerOf } from './tokens'

/** In place of the hosted project's SQL editor: runs a posted statement as the database's owner. */
export function sqlEditorRoutes(backend: Backend): Hono {
  const routes = new Hono()

  routes.post('/', async (c) => {
    const { role } = await callerOf(c.req.raw, backend)
    if (role !== 'service_role') return c.json({ message: 'This takes the service key' }, 403)
    const statement = await c.req.text()
    try {
      const { rows } = await backend.db.asOwner((tx) => tx.query(statement))
      return c.json(rows)
    } catch (error) {
      return c.json({ message: (error as Error).message }, 400)
    }
  })

  return routes
}
