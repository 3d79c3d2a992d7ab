import { Database } from './database'
import { startServer } from './server'
import { applySqlFiles, sqlFilesIn } from './sqlFiles'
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

const schemaFiles = () => [PRELUDE, ...sqlFilesIn(MIGRATIONS)]

function filesBelow(folder: string): string[] {
  if (!existsSync(folder)) return []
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

/** A new empty database to which the files of a folder were applied. */
export async function openWithScripts(folder: string): Promise<Database> {
  const files = sqlFilesIn(folder)
  const snapshot = await cachedSnapshot('empty', hashOf([ENGINE, PRELUDE]), async () => {
    const db = await Database.open()
    await applySqlFiles(db, [PRELUDE])
    return db
  })
  const db = await Database.open({ snapshot, withExtensions: true })
  for (const file of files) {
    await applySqlFiles(db, [file])
    // Dump files empty the search path. The next file and the requests need the default one.
    await db.runScript('reset session authorization; reset all')
  }
  return db
}

/** The migrated database as a file, with or without the demo community; made when missing. */
export async function snapshotOf(options: { seeded: boolean; secret: string }): Promise<Blob> {
  const seedFile = join(SEED, 'seed.ts')
  if (!options.seeded || !existsSync(seedFile)) {
    return cachedSnapshot('migrated', schemaVersion(), async () => {
      console.log('Building the database from the migrations …')
      const db = await Database.open()
      await applySqlFiles(db, schemaFiles())
      return db
    })
  }
  const version = hashOf([ENGINE, ...schemaFiles(), ...filesBelow(SEED)])
  return cachedSnapshot('seeded', version, async () => {
    const snapshot = await snapshotOf({ ...options, seeded: false })
    console.log('Filling the database with the demo community …')
    const db = await Database.open({ snapshot })
    const server = await startServer({ db, secret: options.secret, port: 0 })
    await runSeed(seedFile, server.backend)
    await server.close()
    return db
  })
}

type Seed = (backend: Awaited<ReturnType<typeof startServer>>['backend']) => Promise<void>

async function runSeed(file: string, backend: Parameters<Seed>[0]): Promise<void> {
  const { seed } = (await import(pathToFileURL(file).href)) as { seed: Seed }
  await seed(backend)
}

const DAY = 86_400_000

/** Whether to rebuild a snapshot of the demo community: its auctions and contests end over time. */
const isOld = (file: string) => Date.now() - statSync(file).mtimeMs > DAY

/** Reads the snapshot of this version, or builds it and drops those of older versions. */
async function cachedSnapshot(
  kind: 'empty' | 'migrated' | 'seeded',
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
