import { Database } from './database'
import { startServer, type Backend } from './server'
import { applySqlFiles } from './sqlFiles'
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'

const ROOT = join(__dirname, '../..')
const PRELUDE = join(__dirname, 'prelude.sql')
const MIGRATIONS = join(ROOT, 'supabase/migrations')
const SEED = join(ROOT, 'supabase/seed')
const ENGINE = join(ROOT, 'node_modules/@electric-sql/pglite/package.json')

export const STATE = join(ROOT, '.backend')
const SNAPSHOTS = join(STATE, 'snapshots')

const schemaFiles = () => [
  PRELUDE,
  ...filesBelow(MIGRATIONS).filter((file) => file.endsWith('.sql')),
]

function filesBelow(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((name) => join(folder, name))
    .filter((file) => statSync(file).isFile())
    .sort()
}

function hashOf(files: string[]): string {
  const hash = createHash('sha256')
  for (const file of files) hash.update(readFileSync(file)).update('\0')
  return hash.digest('hex').slice(0, 16)
}

/** Changes with every change of `prelude.sql`, the migrations and the database engine. */
export const schemaVersion = (): string => hashOf([ENGINE, ...schemaFiles()])

/** A new database with the tables of the migrations. */
export async function openMigrated(options?: { withTrigrams: boolean }): Promise<Database> {
  const db = await Database.open(options)
  await applySqlFiles(db, schemaFiles())
  return db
}

/** The migrated database as a file, with or without the demo community; made when missing. */
export async function snapshotOf(options: { seeded: boolean; secret: string }): Promise<Blob> {
  if (!options.seeded) {
    return cachedSnapshot('migrated', schemaVersion(), () => {
      console.log('Building the database from the migrations …')
      return openMigrated()
    })
  }
  const version = hashOf([ENGINE, ...schemaFiles(), ...filesBelow(SEED)])
  return cachedSnapshot('seeded', version, async () => {
    const snapshot = await snapshotOf({ ...options, seeded: false })
    console.log('Filling the database with the demo community …')
    const db = await Database.open({ snapshot })
    const server = await startServer({ db, secret: options.secret, port: 0 })
    await runSeed(server.backend)
    await server.close()
    return db
  })
}

async function runSeed(backend: Backend): Promise<void> {
  const { seed } = (await import(pathToFileURL(join(SEED, 'seed.ts')).href)) as {
    seed(backend: Backend): Promise<void>
  }
  await seed(backend)
}

const DAY = 86_400_000

/** Whether to rebuild a snapshot of the demo community: its auctions and contests end over time. */
const isOld = (file: string) => Date.now() - statSync(file).mtimeMs > DAY

/** Reads the snapshot of this version, or builds it and drops those of older versions. */
async function cachedSnapshot(
  kind: 'migrated' | 'seeded',
  version: string,
  build: () => Promise<Database>,
): Promise<Blob> {
  const file = join(SNAPSHOTS, `${kind}-${version}.tar`)
  if (existsSync(file) && !(kind === 'seeded' && isOld(file))) return new Blob([readFileSync(file)])
  const db = await build()
  const snapshot = await db.snapshot()
  await db.close()
  mkdirSync(SNAPSHOTS, { recursive: true })
  const old = readdirSync(SNAPSHOTS).filter((name) => name.startsWith(`${kind}-`))
  // Another process may build the same snapshot. Renaming replaces the file in one step.
  const draft = `${file}.${process.pid}`
  writeFileSync(draft, Buffer.from(await snapshot.arrayBuffer()))
  renameSync(draft, file)
  for (const name of old) {
    if (name.endsWith('.tar') && !file.endsWith(name))
      rmSync(join(SNAPSHOTS, name), { force: true })
  }
  return snapshot
}
