import type { Claims } from '../database'
import type { Backend } from '../server'
import { InvalidToken, readClaims } from '../tokens'

import type { PublishedTable } from './publishedTables'
import { changePayload, visibleRow, type RowChange } from './rowChanges'
import { parseFilter, type RowFilter } from './rowFilter'

/** A client's subscription to changes. Each change is sent with the `id` of its binding. */
interface Binding {
  id: number
  event: string
  schema: string
  table?: string
  filter?: string
  rowFilter: RowFilter | null
}

type Send = (event: string, payload: Record<string, unknown>) => void

const EVENTS = ['*', 'INSERT', 'UPDATE', 'DELETE']

/** The longest delay of `setTimeout`, in milliseconds. Project keys expire later. */
const LONGEST_TIMER = 2 ** 31 - 1

let lastBinding = 0

/** One joined topic of one client. */
export class Channel {
  private bindings: Binding[] = []
  private caller: Claims = { role: 'anon' }
  private expiry: NodeJS.Timeout | undefined

  constructor(
    private readonly backend: Backend,
    private readonly tables: Map<string, PublishedTable>,
    private readonly topic: string,
    private readonly send: Send,
    private readonly onExpired: () => void,
  ) {}

  /** Sets the token that decides which changes the client may see. Throws `InvalidToken`. */
  async authorize(token: string) {
    this.caller = await readClaims(token, this.backend.secret)
    clearTimeout(this.expiry)
    const left = Number(this.caller.exp) * 1000 - Date.now()
    if (left > LONGEST_TIMER) return
    this.expiry = setTimeout(() => this.expire(), left)
    this.expiry.unref()
  }

  private expire() {
    this.notify('system', 'error', 'Access token has expired')
    this.close()
    this.onExpired()
  }

  /**
   * Subscribes to the changes that a join message asks for. Returns `answers` for the reply, where
   * the client expects each wish with an id, and `notify`, to call after the reply.
   */
  async listenTo(wishes: unknown[]) {
    const bindings = wishes.map((wish) => this.readWish(wish))
    const answers = bindings.map(({ rowFilter: _, ...binding }) => binding)
    try {
      for (const binding of bindings) binding.rowFilter = await this.checkBinding(binding)
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error)
      const message = `Unable to subscribe to changes with given parameters: ${reason}`
      return { answers, notify: () => this.notify('postgres_changes', 'error', message) }
    }
    this.bindings = bindings
    return {
      answers,
      notify: () => this.notify('postgres_changes', 'ok', 'Subscribed to PostgreSQL'),
    }
  }

  private readWish(wish: unknown): Binding {
    const { event, schema, table, filter } = (wish ?? {}) as Record<string, unknown>
    return {
      id: ++lastBinding,
      event: String(event),
      schema: String(schema ?? 'public'),
      ...(table !== undefined && { table: String(table) }),
      ...(filter !== undefined && { filter: String(filter) }),
      rowFilter: null,
    }
  }

  private async checkBinding({ event, schema, table, filter }: Binding): Promise<RowFilter | null> {
    if (!EVENTS.includes(event)) throw new Error(`Unknown event "${event}"`)
    if (!table || table === '*') {
      if (filter) throw new Error('A filter needs a table')
      return null
    }
    const published = this.tables.get(`${schema}.${table}`)
    if (!published) throw new Error(`Realtime is not enabled for "${schema}.${table}"`)
    if (!filter) return null
    const rowFilter = parseFilter(filter, published, this.caller.role)
    // Fails now if the value doesn't fit the column's type, and not at the first change.
    await this.backend.db.asOwner((tx) =>
      tx.query(`select $1::text::${rowFilter.type}`, [rowFilter.value]),
    )
    return rowFilter
  }

  async deliver(change: RowChange, table: PublishedTable) {
    for (const binding of this.bindings) {
      if (binding.schema !== change.schema) continue
      if (binding.table && binding.table !== '*' && binding.table !== change.table) continue
      if (binding.event !== '*' && binding.event !== change.type) continue
      const { caller } = this
      const row = await visibleRow(this.backend, caller, table, change, binding.rowFilter)
      if (row) this.send('postgres_changes', changePayload(caller, table, change, row, binding.id))
    }
  }

  /** Takes a refreshed access token. An invalid one closes the channel. */
  async renew(token: unknown) {
    try {
      await this.authorize(String(token))
    } catch (error) {
      if (!(error instanceof InvalidToken)) throw error
      this.expire()
    }
  }

  close() {
    clearTimeout(this.expiry)
    this.bindings = []
  }

  private notify(extension: string, status: 'ok' | 'error', message: string) {
    const channel = this.topic.replace(/^realtime:/, '')
    this.send('system', { channel, extension, status, message })
  }
}
