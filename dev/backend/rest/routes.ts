/*
 * Routes REST calls to procedures or to table reads and writes, and turns what they throw into
 * HTTP errors. Each route passes through `handle`, which finds the caller, gets the cached schema
 * and parses the request before the route's own work starts.
 */
import { type Claims, type Queries } from '../database'
import { type Backend } from '../server'
import { callerOf } from '../tokens'
import { restError, toHttpError } from './errors'
import { callProcedure } from './procedures'
import { parseQuery } from './queryString'
import { readRequest, type RestRequest } from './requests'
import { loadSchema, type SchemaCache } from './schemaCache'
import { deleteRows, insertRows, readTable, updateRows, type TableRequest } from './tableRequest'
import { Hono } from 'hono'

const NAME = '[^/]+'

/** Tables, views and procedures of the schema `public`. */
export function restRoutes(backend: Backend): Hono {
  const schema = keepSchema(backend)
  const app = new Hono()

  const handle = async (raw: Request, work: (request: RestRequest) => Promise<Response>) => {
    // Stays `anon` if `callerOf` throws, so the error is then reported as for an anonymous caller.
    let caller: Claims = { role: 'anon' }
    try {
      caller = await callerOf(raw, backend)
      // The inner `await` matters: without it, a rejected `work` would bypass the `catch` below.
      return await work(await readRequest(raw, caller, await schema()))
    } catch (error) {
      return toHttpError(error, caller.role !== 'anon').toResponse()
    }
  }

  app.all(`/rpc/:name{${NAME}}`, (c) =>
    handle(c.req.raw, (request) => callProcedure(request, backend.db, c.req.param('name'))),
  )

  app.all(`/:name{${NAME}}`, (c) =>
    handle(c.req.raw, async (request) => {
      const { method, schema, caller, params } = request
      const work = TABLE_REQUESTS[method]
      if (!work) throw restError(405, 'PGRST117', `Unsupported HTTP method: ${method}`)
      const name = c.req.param('name')
      const table = schema.tables.get(name)
      if (!table) {
        const message = `Could not find the table 'public.${name}' in the schema cache`
        throw restError(404, 'PGRST205', message)
      }
      const query = parseQuery(params)
      // GET and HEAD both map to `readTable`, so exactly these two run with `readOnly` set.
      return backend.db.asCaller(caller, (tx) => work({ ...request, table, query }, tx), {
        readOnly: work === readTable,
      })
    }),
  )

  // Must stay last, since it matches every path that the routes above leave over.
  app.all('*', (c) =>
    handle(c.req.raw, () => {
      throw restError(404, 'PGRST125', 'Invalid path specified in request URL')
    }),
  )
  return app
}

const TABLE_REQUESTS: Record<string, (request: TableRequest, tx: Queries) => Promise<Response>> = {
  GET: readTable,
  HEAD: readTable,
  POST: insertRows,
  PATCH: updateRows,
  DELETE: deleteRows,
}

/** The schema is read once, and again after `notify pgrst, 'reload schema'`. */
function keepSchema({ db, onClose }: Backend): () => Promise<SchemaCache> {
  // Holds the promise and not its result, so requests that arrive during the first load share it.
  // A notification only clears it; the next request loads again, while running requests keep the
  // schema they have.
  let schema: Promise<SchemaCache> | undefined
  const stop = db.listen('pgrst', () => {
    schema = undefined
  })
  onClose(async () => (await stop)())
  return () => (schema ??= db.asOwner(loadSchema))
}
