// `npm run types`: writes the types of the backend's tables and procedures from the migrations.
// With `--check` it writes nothing and fails when the file is out of date.
import { execFile } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'

import { PGlite } from '@electric-sql/pglite'
import { PGLiteSocketServer } from '@electric-sql/pglite-socket'

import { snapshotOf } from './backend/snapshots'

const FILE = join(__dirname, '../lib/core/backend/database.types.ts')

async function main() {
  const snapshot = await snapshotOf({ seeded: false, secret: '' })
  const db = await PGlite.create({ loadDataDir: snapshot })
  const server = new PGLiteSocketServer({ db, port: 0, host: '127.0.0.1', maxConnections: 10 })
  await server.start()
  const types = withNullableArguments(await printTypes(server.getServerConn()))
  await server.stop()
  await db.close()

  if (!process.argv.includes('--check')) {
    writeFileSync(FILE, types)
  } else if (readFileSync(FILE, 'utf8') !== types) {
    throw new Error('lib/core/backend/database.types.ts is out of date: run `npm run types`.')
  }
}

/** Adds `| null` to procedure arguments, `p_…`. Postgres' catalog doesn't say they take null. */
const withNullableArguments = (types: string) =>
  types.replace(/\b(p_\w+\??): (?!Json\b)([\w.[\]"]+)/g, '$1: $2 | null')

async function printTypes(address: string): Promise<string> {
  const meta = dirname(createRequire(__filename).resolve('@supabase/postgres-meta'))
  const { stdout } = await promisify(execFile)(
    process.execPath,
    [join(meta, '../server/server.js')],
    {
      env: {
        ...process.env,
        PG_META_DB_URL: `postgresql://postgres:postgres@${address}/postgres`,
        PG_META_GENERATE_TYPES: 'typescript',
        PG_META_GENERATE_TYPES_INCLUDED_SCHEMAS: 'public',
        PG_META_GENERATE_TYPES_DETECT_ONE_TO_ONE_RELATIONSHIPS: 'true',
      },
      maxBuffer: 16 * 1024 * 1024,
    },
  )
  return stdout
}

main().then(
  () => process.exit(0),
  (error) => {
    console.error(error instanceof Error ? error.message : error)
    process.exit(1)
  },
)
