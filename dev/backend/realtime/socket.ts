/*
 * Serves row changes to WebSocket clients over the channel protocol. `attachRealtime` prepares the
 * database once, then accepts connections whose API key can be read. Two paths meet in the shared
 * set `channels`: `serveClient` adds and removes channels as its client joins and leaves topics,
 * while `watchChanges` offers each announced change to the channels in the set, which decide
 * themselves what to send. Each path queues its work on a chain of promises, one for the whole
 * service and one per connection, so that work runs in the order of arrival.
 */
import { readFileSync } from 'node:fs'
import type { Server } from 'node:http'
import { join } from 'node:path'

import { WebSocketServer, type WebSocket } from 'ws'

import type { Backend } from '../server'
import { InvalidToken, readClaims } from '../tokens'

import { Channel } from './channel'
import { decodeMessage, encodeMessage, type Message, type ProtocolVersion } from './messages'
import { publishedTables, type PublishedTable } from './publishedTables'
import type { RowChange } from './rowChanges'

const PATH = '/realtime/v1/websocket'

/** The realtime service: tells clients of changed rows that they may see. */
export function attachRealtime(server: Server, backend: Backend) {
  const channels = new Set<Channel>()
  // Starts at once and not with the first client; each accepted upgrade waits for this same
  // promise.
  const prepared = watchChanges(backend, channels)
  const sockets = new WebSocketServer({ noServer: true })

  server.on('upgrade', (request, socket, head) => {
    const url = new URL(request.url ?? '/', 'http://localhost')
    // Before the upgrade there is only a raw socket, so the HTTP answer is written by hand.
    const refuse = (status: string) => socket.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`)
    if (url.pathname !== PATH) return refuse('404 Not Found')
    readClaims(url.searchParams.get('apikey') ?? '', backend.secret).then(
      async () => {
        const tables = await prepared
        sockets.handleUpgrade(request, socket, head, (client) => {
          const version = url.searchParams.get('vsn') === '2.0.0' ? '2.0.0' : '1.0.0'
          serveClient(client, version, { backend, tables, channels })
        })
      },
      () => refuse('401 Unauthorized'),
    )
  })
  // Each terminated connection emits `close`, whose handler takes its channels out of the set.
  backend.onClose(() => {
    for (const client of sockets.clients) client.terminate()
    sockets.close()
  })
}

/** Passes every change of a published table to the channels. Returns the tables by name. */
async function watchChanges({ db }: Backend, channels: Set<Channel>) {
  const published = await db.asOwner(async (tx) => {
    await tx.exec(readFileSync(join(__dirname, 'capture.sql'), 'utf8'))
    return publishedTables(tx)
  })
  // `Channel` looks tables up under the same `schema.table` key.
  const tables = new Map(published.map((table) => [`${table.schema}.${table.name}`, table]))

  // Delivers one change at a time, so that clients get them in order.
  let delivered = Promise.resolve()
  await db.listen('row_changes', (payload) => {
    const change = JSON.parse(payload) as RowChange
    const table = tables.get(`${change.schema}.${change.table}`)
    if (!table) return
    // Errors are caught per channel, so the chain never rejects: one failing client neither keeps
    // the change from the others nor stops later changes.
    delivered = delivered.then(async () => {
      for (const channel of channels) {
        await channel
          .deliver(change, table)
          .catch((error) => console.error('A change was not delivered:', error))
      }
    })
  })
  return tables
}

interface Service {
  backend: Backend
  tables: Map<string, PublishedTable>
  channels: Set<Channel>
}

function serveClient(socket: WebSocket, version: ProtocolVersion, service: Service) {
  const { backend, tables, channels } = service
  const joined = new Map<string, Channel>()

  const send = (message: Message) => socket.send(encodeMessage(message, version))

  // Copies the `ref` of the request, by which the client matches the answer to it.
  const reply = (to: Message, status: 'ok' | 'error', response: Record<string, unknown> = {}) =>
    send({ ...to, event: 'phx_reply', payload: { status, response } })

  function leave(topic: string) {
    const channel = joined.get(topic)
    if (!channel) return
    channel.close()
    channels.delete(channel)
    joined.delete(topic)
  }

  async function joinTopic(message: Message) {
    const { topic, payload, joinRef } = message
    // A topic has at most one channel per connection, so joining again drops the old one with its
    // timer and bindings.
    leave(topic)
    const push = (event: string, content: Message['payload']) =>
      send({ topic, event, payload: content, ref: null, joinRef })
    // The channel calls this when its token expires or a renewed one is invalid.
    const channel = new Channel(backend, tables, topic, push, () => {
      leave(topic)
      push('phx_close', {})
    })
    try {
      // Without a token the channel keeps its initial role `anon`.
      if (payload.access_token) await channel.authorize(String(payload.access_token))
    } catch (error) {
      if (!(error instanceof InvalidToken)) throw error
      // Nothing is registered yet, so a refused join leaves no channel behind.
      return reply(message, 'error', { reason: `InvalidJWTToken: ${error.message}` })
    }
    joined.set(topic, channel)
    channels.add(channel)
    const { postgres_changes: wishes } = (payload.config ?? {}) as Record<string, unknown>
    const { answers, notify } = await channel.listenTo(Array.isArray(wishes) ? wishes : [])
    reply(message, 'ok', { postgres_changes: answers })
    push('presence_state', {})
    if (answers.length) notify()
  }

  async function answer(message: Message) {
    switch (message.event) {
      case 'phx_join':
        return joinTopic(message)
      case 'phx_leave':
        leave(message.topic)
        return reply(message, 'ok')
      case 'access_token':
        // A token for a topic that isn't joined is ignored, and a successful renewal gets no
        // reply.
        return joined.get(message.topic)?.renew(message.payload.access_token)
      default:
        // Heartbeats need a reply. Broadcasts and presence are accepted, but not implemented.
        return reply(message, 'ok')
    }
  }

  // Handles one message at a time: a client may leave, rejoin or disconnect during a join.
  let answered = Promise.resolve()
  const afterwards = (work: () => Promise<void> | void) => {
    // The catch keeps the chain going; otherwise one failed message would block all later ones and
    // the cleanup.
    answered = answered
      .then(work)
      .catch((error) => console.error('A realtime message failed:', error))
  }
  socket.on('message', (data, isBinary) => {
    const message = decodeMessage(data, isBinary)
    if (message) afterwards(() => answer(message))
  })
  // Queued behind pending messages, so that a join in progress finishes first and its channel is
  // removed too.
  socket.on('close', () => afterwards(() => [...joined.keys()].forEach(leave)))
  socket.on('error', (error) => console.error('A realtime connection failed:', error))
}
