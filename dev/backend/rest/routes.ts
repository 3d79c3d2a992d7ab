import { type Claims, type Queries } from '../database'
import { type Backend } from '../server'
import { bearerToken, callerOf } from '../tokens'
import { closestName } from './closestName'
import { restError, toHttpError } from './errors'
import { acceptedFormat } from './mediaType'
import { describeSchema } from './openApi'
import { parsePreferences } from './preferences'
import { callProcedure, findCall } from './procedureRequest'
import { procedureNotFound } from './procedureSql'
import { parseQuery } from './queryString'
import { type RestRequest } from './response'
import { loadSchema, type SchemaCache, type Table } from './schemaCache'
import { hasAggregates } from './selectParser'
import { deleteRows, insertRows, putRow, readTable, updateRows } from './tableRequest'
import { Hono } from 'hono'

export interface RestOptions {
  /** The maximum number of rows that a read or a call returns; unlimited if missing. */
  maxRows?: number
  /**
   * Allows what hosted projects refuse or ignore: a placeholder as the token, changes without a
   * filter, aggregates, and writes that are rolled back.
   */
  isOpen?: boolean
}

const NAME = '[^/]+'

/** Tables, views and procedures of the schema `public`. */
export function restRoutes(backend: Backend, options: RestOptions = {}): Hono {
  const schema = keepSchema(backend)
  const app = new Hono()

  const handle = async (
    raw: Request,
    work: (request: RestRequest) => Promise<Response>,
    { table, takesArguments }: { table?: string; takesArguments?: boolean } = {},
  ): Promise<Response> => {
    let caller: Claims = { role: 'anon' }
    try {
      if (!options.isOpen || sendsToken(raw)) caller = await callerOf(raw, backend)
      assertProfile(raw)
      const { searchParams } = new URL(raw.url)
      const cache = await schema()
      const query = parseQuery(searchParams, { takesArguments })
      const preferences = parsePreferences(raw.headers.get('prefer'))
      if (!options.isOpen) {
        if (hasAggregates(query.select)) throw noAggregates()
        delete preferences.tx
      }
      return await work({
        method: raw.method,
        headers: raw.headers,
        body: await bodyOf(raw),
        caller,
        schema: cache,
        query,
        preferences,
        // Computed on use, because it throws for the media types that only some procedures return.
        get format() {
          const own = cache.rowFormats.filter((one) => one.table === null || one.table === table)
          return acceptedFormat(raw.headers.get('accept'), own)
        },
        maxRows: options.maxRows,
        needsFilter: !options.isOpen,
      })
    } catch (error) {
      return toHttpError(error, caller.role !== 'anon').toResponse()
    }
  }

  const run = (
    request: RestRequest,
    path: string,
    isRead: boolean,
    work: (tx: Queries) => Promise<Response>,
  ) =>
    backend.db.asCaller(request.caller, work, {
      method: request.method,
      path,
      headers: Object.fromEntries(request.headers),
      cookies: cookiesOf(request.headers),
      readOnly: isRead,
      timezone: request.preferences.timezone,
      rollback: request.preferences.tx === 'rollback',
    })

  app.all('/', (c) =>
    handle(c.req.raw, async ({ method, schema }) => {
      if (method === 'OPTIONS') return allow('GET', 'HEAD')
      if (method !== 'GET' && method !== 'HEAD') throw unsupported(method)
      return Response.json(describeSchema(schema, backend.baseUrl), {
        headers: { 'Content-Type': 'application/openapi+json; charset=utf-8' },
      })
    }),
  )

  app.all(`/rpc/:name{${NAME}}`, (c) => {
    const isGet = c.req.method === 'GET' || c.req.method === 'HEAD'
    const name = c.req.param('name')
    return handle(
      c.req.raw,
      async (request) => {
        if (request.method === 'OPTIONS') return allowedCalls(request.schema, name)
        const call = findCall(request, name)
        const isRead = isGet || !call.procedure.volatile
        return run(request, `/rpc/${name}`, isRead, (tx) => callProcedure(request, tx, call))
      },
      { takesArguments: isGet },
    )
  })

  app.all(`/:name{${NAME}}`, (c) => {
    const name = c.req.param('name')
    return handle(
      c.req.raw,
      async (request) => {
        const work = TABLE_REQUESTS[request.method]
        if (!work && request.method !== 'OPTIONS') throw unsupported(request.method)
        const table = request.schema.tables.get(name) ?? unknownTable(request.schema, name)
        if (!work) return allowedWrites(table)
        return run(request, `/${name}`, work === readTable, (tx) => work(request, tx, table))
      },
      { table: name },
    )
  })

  app.all('*', (c) =>
    handle(c.req.raw, () => {
      throw restError(404, 'PGRST125', 'Invalid path specified in request URL')
    }),
  )
  return app
}

const TABLE_REQUESTS: Record<
  string,
  (request: RestRequest, tx: Queries, table: Table) => Promise<Response>
> = {
  GET: readTable,
  HEAD: readTable,
  POST: insertRows,
  PUT: putRow,
  PATCH: updateRows,
  DELETE: deleteRows,
}

const noAggregates = () => restError(400, 'PGRST123', 'Use of aggregate functions is not allowed')

const unsupported = (method: string) =>
  restError(405, 'PGRST117', `Unsupported HTTP method: ${method}`)

/** The response to OPTIONS. */
const allow = (...methods: string[]): Response =>
  new Response(null, { headers: { Allow: ['OPTIONS', ...methods].join(',') } })

function allowedWrites({ writes, primaryKey }: Table): Response {
  const canPut = primaryKey.length > 0 && writes.includes('POST') && writes.includes('PATCH')
  const all = canPut ? writes.flatMap((name) => (name === 'POST' ? [name, 'PUT'] : name)) : writes
  return allow('GET', 'HEAD', ...all)
}

function allowedCalls(schema: SchemaCache, name: string): Response {
  const [procedure] = schema.procedures.get(name) ?? []
  if (!procedure) throw procedureNotFound(schema, name, [], [])
  return procedure.volatile ? allow('POST') : allow('GET', 'HEAD', 'POST')
}

/** The schema is read once, and again after `notify pgrst, 'reload schema'`. */
function keepSchema({ db, onClose }: Backend): () => Promise<SchemaCache> {
  let schema: Promise<SchemaCache> | undefined
  const stop = db.listen('pgrst', () => {
    schema = undefined
  })
  onClose(async () => (await stop)())
  return () => (schema ??= db.asOwner(loadSchema))
}

function unknownTable(schema: SchemaCache, name: string): never {
  const guess = closestName(name, schema.tables.keys())
  const message = `Could not find the table 'public.${name}' in the schema cache`
  throw restError(404, 'PGRST205', message, {
    hint: guess === undefined ? null : `Perhaps you meant the table 'public.${guess}'`,
  })
}

function assertProfile({ method, headers }: Request): void {
  const isRead = method === 'GET' || method === 'HEAD'
  const profile = headers.get(isRead ? 'accept-profile' : 'content-profile')
  if (profile === null || profile === 'public') return
  throw restError(406, 'PGRST106', 'The schema must be one of the following: public')
}

/** Returns the body as text. Binary data becomes `\x…`, which Postgres can read. */
async function bodyOf(request: Request): Promise<string> {
  if (request.headers.get('content-type') !== 'application/octet-stream') return request.text()
  return `\\x${Buffer.from(await request.arrayBuffer()).toString('hex')}`
}

/** Whether the request has a real token, and not just a placeholder in the header. */
const sendsToken = (request: Request): boolean => bearerToken(request)?.includes('.') ?? false

const cookiesOf = (headers: Headers): Record<string, string> =>
  Object.fromEntries(
    (headers.get('cookie') ?? '')
      .split(';')
      .map((pair) => /^\s*([^=]+)=(.*)$/.exec(pair))
      .flatMap((match) => (match ? [[match[1] ?? '', match[2] ?? '']] : [])),
  )
