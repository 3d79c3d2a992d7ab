/*
 * Serves the REST, auth, storage, mailbox and SQL routes, realtime and the scheduled jobs from one
 * HTTP server. They share a `Backend` object, whose `baseUrl` is known only once the server
 * listens, so the routes are composed after that. Services register their cleanup with `onClose`,
 * and `close` runs it before the server itself stops. Each response passes through `sendBodyless`
 * on its way out.
 */
import { authRoutes } from './auth/routes'
import { type Database } from './database'
import { HttpError } from './httpErrors'
import { mailboxRoutes } from './mailbox'
import { attachRealtime } from './realtime/socket'
import { restRoutes } from './rest/routes'
import { startSchedule } from './schedule'
import { sqlEditorRoutes } from './sqlEditor'
import { storageRoutes } from './storage/routes'
import { createAdaptorServer, type HttpBindings } from '@hono/node-server'
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import { Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { cors } from 'hono/cors'
import { HTTPException } from 'hono/http-exception'
import { type Server, type ServerResponse } from 'node:http'

/** What every service of the backend works with. */
export interface Backend {
  db: Database
  /** Signs the tokens. */
  secret: string
  /**
   * Empty until the server listens, so it must not be read earlier.
   */
  baseUrl: string
  /**
   * Registered work is awaited one by one when the server closes, the latest first.
   */
  onClose(work: () => Promise<void> | void): void
}

export interface ServerOptions {
  db: Database
  secret: string
  /** 0 takes any free port. */
  port: number
}

const BODY_LIMIT_MB = 60
// Hosted projects, too, refuse the very long URLs that filters by many ids produce.
const MAX_HEADER_BYTES = 16 * 1024
// On a busy machine, a client can use a connection in the moment in which the server closes it. With
// Node's 5 seconds, that happened in tests.
const KEEP_ALIVE_MS = 60_000
// Other websites must not read a developer's mailbox or tables.
const LOCAL_ORIGIN = /^https?:\/\/(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/** Starts all services on 127.0.0.1. */
export async function startServer(
  options: ServerOptions,
): Promise<{ port: number; backend: Backend; close(): Promise<void> }> {
  const closing: (() => Promise<void> | void)[] = []
  const backend: Backend = {
    db: options.db,
    secret: options.secret,
    baseUrl: '',
    onClose: (work) => closing.push(work),
  }
  // An empty app stands in until the port is known. The `fetch` handler reads the variable at each
  // request, so assigning the composed app later is enough to switch.
  let app = new Hono()
  const server = createAdaptorServer({
    fetch: async (request, env) =>
      sendBodyless(await app.fetch(request, env), (env as HttpBindings).outgoing),
    serverOptions: { maxHeaderSize: MAX_HEADER_BYTES, keepAliveTimeout: KEEP_ALIVE_MS },
  }) as Server
  // With port 0, only the listening server knows the real number, which `baseUrl` has to contain.
  const port = await listen(server, options.port)
  backend.baseUrl = `http://127.0.0.1:${port}`
  app = compose(backend)
  attachRealtime(server, backend)
  startSchedule(backend)
  return {
    port,
    backend,
    async close() {
      for (const work of closing.reverse()) await work()
      // `close` stops new connections but completes only when the existing ones have ended. Idle
      // connections could hold it up for the keep-alive time, so they are cut before waiting.
      const closed = new Promise((resolve) => server.close(resolve))
      server.closeAllConnections()
      await closed
    },
  }
}

/** Sends a response without a body itself: the adaptor would add `Content-Type: text/plain`. */
function sendBodyless(response: Response, outgoing: ServerResponse): Response {
  // A write answered with 204 is such a case. Responses that name their type, like those to HEAD
  // requests for rows, go through the adaptor as usual.
  if (response.body || response.headers.has('content-type')) return response
  // Appending keeps repeated headers, such as several cookies, as separate entries.
  for (const [name, value] of response.headers) outgoing.appendHeader(name, value)
  outgoing.writeHead(response.status).end()
  // Tells the adaptor that the response is already written, so that it doesn't send another.
  return RESPONSE_ALREADY_SENT
}

function compose(backend: Backend): Hono {
  // Paths match with or without a slash at the end.
  const app = new Hono({ strict: false })
  // Middleware runs in the order of registration. CORS comes first so that refusals of the body
  // limit carry its headers too, and a local page can read them.
  app.use(
    cors({
      // For null, no `Access-Control-Allow-Origin` header is sent, and browsers withhold the
      // response from the page.
      origin: (origin) => (LOCAL_ORIGIN.test(origin) ? origin : null),
      allowMethods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'],
      exposeHeaders: ['Content-Range', 'Date'],
      maxAge: 3600,
    }),
  )
  app.use(
    bodyLimit({
      maxSize: BODY_LIMIT_MB * 1024 * 1024,
      onError: () =>
        new HttpError(413, {
          code: 'body_too_large',
          message: `The request body is larger than ${BODY_LIMIT_MB} MB`,
          details: null,
          hint: null,
        }).toResponse(),
    }),
  )
  app.route('/rest/v1', restRoutes(backend))
  app.route('/auth/v1', authRoutes(backend))
  app.route('/storage/v1', storageRoutes(backend))
  app.route('/mailbox', mailboxRoutes(backend))
  app.route('/sql', sqlEditorRoutes(backend))
  app.notFound((c) => {
    const message = `The development backend does not support ${c.req.method} ${c.req.path}`
    return c.json({ message }, 404)
  })
  // Errors of both known kinds carry their own response. Anything else is logged in full, while
  // the client gets only a general message.
  app.onError((error) => {
    if (error instanceof HttpError) return error.toResponse()
    if (error instanceof HTTPException) return error.getResponse()
    console.error(error)
    return Response.json({ message: 'Unexpected failure of the backend' }, { status: 500 })
  })
  return app
}

function listen(server: Server, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    // A port that can't be opened is reported through this event and not through the callback of
    // `listen`.
    server.once('error', (error: NodeJS.ErrnoException) =>
      reject(
        error.code === 'EADDRINUSE'
          ? new Error(`Port ${port} is in use. Stop that program, or choose another with --port.`)
          : error,
      ),
    )
    server.listen(port, '127.0.0.1', () => {
      // For a TCP server this is an object with the port actually taken, which differs from the
      // argument if that was 0.
      const address = server.address()
      resolve(typeof address === 'object' && address ? address.port : port)
    })
  })
}
