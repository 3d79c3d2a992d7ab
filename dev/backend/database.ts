import { assertShallow } from './nesting'
import { PGlite, types, type Transaction } from '@electric-sql/pglite'

/** The caller of a request: the claims of a verified token. */
export interface Claims {
  role: 'anon' | 'authenticated' | 'service_role'
  sub?: string
  [claim: string]: unknown
}

/** What procedures and triggers may read about the request they run in. */
export interface RequestFacts {
  method?: string
  path?: string
  headers?: Record<string, string>
  cookies?: Record<string, string>
  timezone?: string
  readOnly?: boolean
  /** Undo the transaction after the work is done. */
  rollback?: boolean
}

export interface Queries {
  query<T = Record<string, unknown>>(
    sql: string,
    params?: unknown[],
  ): Promise<{ rows: T[]; affectedRows?: number }>
  /** Several statements without parameters. */
  exec(sql: string): Promise<void>
}

/** The settings of a request; they end with its transaction. */
const SET_CALLER = 'select set_config(key, value, true) from json_each_text($1)'

// Strings are sent unchanged: Postgres parses and validates them itself.
const serializers = Object.fromEntries(
  Object.entries(types.serializers).map(([type, serialize]) => [
    type,
    (value: unknown) => (typeof value === 'string' ? value : serialize(value)),
  ]),
)

// Makes the query planner assume solid-state disks, as in hosted projects. It is set here because
// the embedded Postgres ignores the settings of `alter database`.
const START_PARAMS = [...PGlite.defaultStartParams, '-c', 'random_page_cost=1.1']

/** The embedded Postgres. Transactions run one after another. */
export class Database {
  private constructor(private readonly pg: PGlite) {}

  static async open(
    options: {
      /** Where the data is stored. Without a folder, the database lives in memory. */
      folder?: string
      snapshot?: Blob | File
      /** Make the common extensions available to `create extension`. */
      withExtensions?: boolean
    } = {},
  ): Promise<Database> {
    const pg = await PGlite.create({
      dataDir: options.folder,
      loadDataDir: options.snapshot,
      serializers,
      startParams: START_PARAMS,
      extensions: options.withExtensions ? await commonExtensions() : {},
    })
    return new Database(pg)
  }

  /** One transaction under the caller's role and claims. */
  asCaller<T>(
    claims: Claims,
    work: (tx: Queries) => Promise<T>,
    request: RequestFacts = {},
  ): Promise<T> {
    return this.pg.transaction(async (tx) => {
      const settings = {
        search_path: 'public, extensions',
        'request.jwt.claims': JSON.stringify(claims),
        'request.method': request.method ?? '',
        'request.path': request.path ?? '',
        'request.headers': JSON.stringify(request.headers ?? {}),
        'request.cookies': JSON.stringify(request.cookies ?? {}),
        ...(request.timezone && { timezone: request.timezone }),
        ...(request.readOnly && { transaction_read_only: 'on' }),
        role: claims.role,
      }
      await tx.query(SET_CALLER, [JSON.stringify(settings)])
      const result = await work(queriesOf(tx))
      if (request.rollback) await tx.rollback()
      return result
    })
  }

  /** One transaction as the owner of the database, who bypasses row-level security. */
  asOwner<T>(work: (tx: Queries) => Promise<T>): Promise<T> {
    return this.pg.transaction((tx) => work(queriesOf(tx)))
  }

  /** Runs any statements as the owner, even `begin` and `commit`. */
  async runScript(sql: string): Promise<void> {
    try {
      await this.pg.exec(sql)
    } catch (error) {
      await this.pg.exec('rollback')
      throw error
    }
  }

  async listen(
    channel: string,
    onMessage: (payload: string) => void,
  ): Promise<() => Promise<void>> {
    const stop = await this.pg.listen(channel, onMessage)
    return () => stop()
  }

  /** The whole database as a file that `open` takes. */
  async snapshot(): Promise<Blob> {
    return this.pg.dumpDataDir('none')
  }

  async close(): Promise<void> {
    if (!this.pg.closed) await this.pg.close()
  }
}

function queriesOf(tx: Transaction): Queries {
  return {
    query: async (sql, params) => {
      assertShallow(sql, params)
      return tx.query(sql, params)
    },
    exec: async (sql) => {
      await tx.exec(sql)
    },
  }
}

async function commonExtensions() {
  const { citext } = await import('@electric-sql/pglite/contrib/citext')
  const { hstore } = await import('@electric-sql/pglite/contrib/hstore')
  const { ltree } = await import('@electric-sql/pglite/contrib/ltree')
  const { pg_trgm } = await import('@electric-sql/pglite/contrib/pg_trgm')
  const { pgcrypto } = await import('@electric-sql/pglite/contrib/pgcrypto')
  const { unaccent } = await import('@electric-sql/pglite/contrib/unaccent')
  const { uuid_ossp } = await import('@electric-sql/pglite/contrib/uuid_ossp')
  return { citext, hstore, ltree, pg_trgm, pgcrypto, unaccent, uuid_ossp }
}
