import { assertShallow } from './nesting'
import { PGlite, types, type Transaction } from '@electric-sql/pglite'
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm'

/** The caller of a request: the claims of a verified token. */
export interface Claims {
  role: 'anon' | 'authenticated' | 'service_role'
  sub?: string
  [claim: string]: unknown
}

export interface Queries {
  query<T = Record<string, unknown>>(
    sql: string,
    params?: unknown[],
  ): Promise<{ rows: T[]; affectedRows?: number }>
  /** Several statements without parameters. */
  exec(sql: string): Promise<void>
}

/** The caller's settings; they end with the transaction. */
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
      /** Make the extension available that speeds up searches. */
      withTrigrams?: boolean
    } = {},
  ): Promise<Database> {
    const pg = await PGlite.create({
      dataDir: options.folder,
      loadDataDir: options.snapshot,
      serializers,
      startParams: START_PARAMS,
      extensions: options.withTrigrams ? { pg_trgm } : {},
    })
    return new Database(pg)
  }

  /** One transaction under the caller's role and claims. */
  asCaller<T>(
    claims: Claims,
    work: (tx: Queries) => Promise<T>,
    { readOnly = false }: { readOnly?: boolean } = {},
  ): Promise<T> {
    return this.pg.transaction(async (tx) => {
      const settings = {
        search_path: 'public, extensions',
        'request.jwt.claims': JSON.stringify(claims),
        ...(readOnly && { transaction_read_only: 'on' }),
        role: claims.role,
      }
      await tx.query(SET_CALLER, [JSON.stringify(settings)])
      return work(queriesOf(tx))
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
