/*
 * Opens the database folder on disk, or builds it anew from a snapshot if the schema version
 * differs or a reset is asked for. The lock comes first, before anything in the folder is read or
 * deleted, and is held until the process exits.
 */
import { Database } from './database'
import { schemaVersion, snapshotOf, STATE } from './snapshots'
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const DATA = join(STATE, 'data')
// Written last, so that a half-made database is never taken for a whole one.
const VERSION = join(STATE, 'data-version')
const LOCK = join(STATE, 'lock')

/** The developer's own database, which survives restarts. */
export async function openPersistentDatabase(options: {
  reset: boolean
  seeded: boolean
  secret: string
}): Promise<Database> {
  mkdirSync(STATE, { recursive: true })
  takeLock()
  const version = schemaVersion()
  const known = existsSync(VERSION) ? readFileSync(VERSION, 'utf8') : undefined
  if (known === version && !options.reset) {
    // The version file is written once per build, so its age is that of the data. Days are rounded
    // down: 4.9 days count as 4 and print no hint.
    const days = Math.floor((Date.now() - statSync(VERSION).mtimeMs) / 86_400_000)
    if (options.seeded && days >= 5) {
      console.log(
        `The demo community is ${days} days old and its auctions are over. \`npm start -- --reset\` renews it.`,
      )
    }
    return Database.open({ folder: DATA })
  }
  if (known !== undefined && !options.reset) {
    console.log('The migrations have changed since the last start: the database is built anew.')
  }
  // Made before anything is deleted, so a failing snapshot leaves the old database usable.
  const snapshot = await snapshotOf(options)
  // Goes before the data: if the rebuild breaks off, the next start finds no version and builds
  // again.
  rmSync(VERSION, { force: true })
  rmSync(DATA, { recursive: true, force: true })
  const db = await Database.open({ folder: DATA, snapshot })
  writeFileSync(VERSION, version)
  return db
}

/** Two processes on one folder would destroy it. */
function takeLock(): void {
  // An empty or unreadable number counts as no owner, as 0 and NaN are both falsy.
  const owner = existsSync(LOCK) ? Number(readFileSync(LOCK, 'utf8')) : 0
  if (owner && owner !== process.pid && isRunning(owner)) {
    throw new Error(
      `The database is in use by another backend (process ${owner}). Stop it, or add --memory.
If that process is something else, delete ${LOCK}.`,
    )
  }
  // A crashed backend leaves its lock behind.
  rmSync(LOCK, { force: true })
  writeFileSync(LOCK, String(process.pid), { flag: 'wx' })
  process.once('exit', () => rmSync(LOCK, { force: true }))
}

function isRunning(id: number): boolean {
  try {
    // Signal 0 sends nothing; the call only tests the process and throws if it doesn't exist.
    process.kill(id, 0)
    return true
  } catch {
    return false
  }
}
