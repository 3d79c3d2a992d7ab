/*
 * Starts the development backend from the command line. `main` checks the options, opens a
 * database in memory or on disk, applies an optional SQL file, starts the server, and finally
 * announces its address and keys. A failure on the way ends the process with status 1.
 */
import { Database } from './database'
import { openPersistentDatabase } from './persistentDatabase'
import { startServer } from './server'
import { snapshotOf } from './snapshots'
import { applySqlFiles } from './sqlFiles'
import { anonKey, serviceKey } from './tokens'
import { parseArgs } from 'node:util'

const USAGE = `npm run backend -- [options]

  --port <n>       where to listen on 127.0.0.1 (54321; 0 takes any free port)
  --reset          start anew with a fresh database
  --memory         keep nothing: the database lives in memory
  --no-seed        a new database has the tables, but no demo community
  --sql <file>     first run the statements of this file
  --snapshot-only  only prepare the files that make the next start fast
`

// Signs the tokens of local databases only. The app's `LOCAL_ANON_KEY` is signed with it, too:
// both have to change together.
const SECRET = process.env.BACKEND_SECRET ?? 'local-development-secret-of-this-machine'

async function main(): Promise<void> {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '54321' },
      reset: { type: 'boolean', default: false },
      memory: { type: 'boolean', default: false },
      'no-seed': { type: 'boolean', default: false },
      sql: { type: 'string' },
      'snapshot-only': { type: 'boolean', default: false },
      help: { type: 'boolean', default: false },
    },
  })
  if (values.help) {
    console.log(USAGE)
    return
  }
  const port = Number(values.port)
  // `Number` turns text such as `abc` into NaN, which `isInteger` refuses along with `80.5`.
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new Error(`--port takes a number up to 65535, not "${values.port}".`)
  }
  const seeded = !values['no-seed']
  if (values['snapshot-only']) {
    // The snapshot without the demo community is prepared in either case, the seeded one only
    // without `--no-seed`.
    await snapshotOf({ seeded: false, secret: SECRET })
    if (seeded) await snapshotOf({ seeded, secret: SECRET })
    return
  }

  const db = values.memory
    ? await Database.open({ snapshot: await snapshotOf({ seeded, secret: SECRET }) })
    : await openPersistentDatabase({ reset: values.reset, seeded, secret: SECRET })
  // Runs before the server listens, so no request meets a half-applied file.
  if (values.sql) await applySqlFiles(db, [values.sql])
  const server = await startServer({ db, secret: SECRET, port })
  // Has to follow `startServer`: with `--port 0`, the port is known only once the server listens.
  await updateImageUrls(db, server.backend.baseUrl)
  // The server closes before the database, so that requests don't run into a closed one.
  onShutdown(async () => {
    await server.close()
    await db.close()
  })
  await announce(server.port)
}

/** Updates the image URLs of catalog and announcements, which contain the backend's port. */
async function updateImageUrls(db: Database, baseUrl: string): Promise<void> {
  await db.asOwner(async (tx) => {
    for (const [table, column] of [
      ['catalog_items', 'official_image_url'],
      ['announcements', 'image_url'],
    ]) {
      await tx.query(
        `update public.${table} set ${column} = regexp_replace(${column}, '^http://127.0.0.1:\\d+', $1)
         where ${column} like 'http://127.0.0.1:%' and not starts_with(${column}, $1 || '/')`,
        [baseUrl],
      )
    }
  })
}

async function announce(port: number): Promise<void> {
  const url = `http://127.0.0.1:${port}`
  const keys = { anonKey: await anonKey(SECRET), serviceKey: await serviceKey(SECRET) }
  // `process.send` exists only if a parent started this process with an IPC channel. Such a parent
  // gets a message instead of the console text.
  if (process.send) {
    process.send({ type: 'ready', port, url, ...keys })
    return
  }
  console.log(`Backend      ${url}
Mailbox      ${url}/mailbox
Public key   ${keys.anonKey}
Service key  ${keys.serviceKey}`)
}

/** Shuts down cleanly on Ctrl-C, on SIGTERM, and when the parent process has ended. */
function onShutdown(close: () => Promise<void>): void {
  // A second signal during the shutdown is ignored, so `close` runs only once.
  let isEnding = false
  const end = () => {
    if (isEnding) return
    isEnding = true
    close().then(
      () => process.exit(0),
      (error) => {
        console.error(error)
        process.exit(1)
      },
    )
  }
  process.on('SIGINT', end)
  process.on('SIGTERM', end)
  process.on('disconnect', end)
}

// `main` resolves while the server goes on listening, and the open socket keeps the process alive.
// Errors print their message without a stack; the tests compare that text exactly.
main().then(
  () => {
    // No server runs: end at once, even if an open handle would keep the process alive.
    if (process.argv.includes('--snapshot-only')) process.exit(0)
  },
  (error: unknown) => {
    console.error(error instanceof Error ? error.message : error)
    process.exit(1)
  },
)
