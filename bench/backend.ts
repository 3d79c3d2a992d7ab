// Measures how long the database takes for the app's reads, in communities of three sizes.
import { createClient } from '@supabase/supabase-js'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { Database } from '@/dev/backend/database'
import { startServer, type Backend } from '@/dev/backend/server'
import { openMigrated } from '@/dev/backend/snapshots'
import { anonKey, signAccessToken } from '@/dev/backend/tokens'

import { loadAppReads, type Read, type Sample } from './appReads'

const SIZES = [1_000, 10_000, 100_000]
const RUNS = 30
/** With ten times as many posts, a read may take at most this many times as long. */
const MAX_GROWTH = 1.5
/** Reads that are faster than this may grow more: nobody notices. */
const NOTICED_MS = 5
/**
 * A page of the feed may take at most this many times as long as its last request, which reads its
 * ten posts by their ids.
 */
const MAX_RATIO_TO_IDS = 2
const SECRET = 'measured on this machine only'

interface Community {
  db: Database
  sample: Sample
}

export async function run(): Promise<void> {
  // Includes the extension `pg_trgm`, so that searches have the same indexes as in hosted projects.
  const empty = await openMigrated({ withTrigrams: true })
  const snapshot = await empty.snapshot()
  await empty.close()
  const communities: Community[] = []
  for (const posts of SIZES) communities.push(await makeCommunity(snapshot, posts))

  const { backend, port, close } = await startServer({
    db: communities[0]!.db,
    secret: SECRET,
    port: 0,
  })
  const reads = await connect(port, communities[0]!.sample.readerId)
  console.log(`\nMilliseconds in the database, median / 95th percentile of ${RUNS} runs\n`)
  console.log(
    row(
      'posts',
      SIZES.map((size) => size.toLocaleString('en')),
      'growth',
    ),
  )
  let missed = 0
  for (const [name, read] of Object.entries(reads)) {
    const runs = await measure(backend, communities, read)
    const times = runs.map((requests) => sorted(requests.map(sum)))
    const medians = times.map((whole) => percentile(whole, 0.5))
    const byIds = percentile(sorted(runs.at(-1)!.map((requests) => requests.at(-1)!)), 0.5)
    const growth = medians.at(-1)! / medians.at(-2)!
    const faults = [
      growth > MAX_GROWTH && medians.at(-1)! > NOTICED_MS && `grows more than ${MAX_GROWTH} times`,
      /^feed, (random|newest|latest)/.test(name) &&
        medians.at(-1)! > MAX_RATIO_TO_IDS * byIds &&
        `takes over ${MAX_RATIO_TO_IDS} times as long as its posts by their ids (${ms(byIds)})`,
    ].filter((fault) => fault !== false)
    missed += faults.length
    const cells = times.map(
      (whole) => `${ms(percentile(whole, 0.5))} / ${ms(percentile(whole, 0.95))}`,
    )
    console.log(row(name, cells, growth.toFixed(2)), faults.map((fault) => ` ✗ ${fault}`).join(''))
  }
  console.log(missed ? `\n${missed} goals missed` : '\nAll goals met')
  await close()
}

async function makeCommunity(snapshot: Blob, posts: number): Promise<Community> {
  const start = performance.now()
  const db = await Database.open({ snapshot, withTrigrams: true })
  await db.runScript(readFileSync(join(__dirname, 'community.sql'), 'utf8'))
  const sample = await db.asOwner(async (tx) => {
    await tx.query('select pg_temp.make_community($1)', [posts])
    const { rows } = await tx.query<Sample>(
      `select pg_temp.id_of('member', 1) as "readerId", pg_temp.id_of('member', 2) as "memberId",
         pg_temp.id_of('post', 1) as "postId", pg_temp.id_of('chat', 0) as "chatId",
         array(select pg_temp.id_of('post', n) from generate_series(1, 10) n) as "postIds",
         (select code from public.categories order by sort_order limit 1) as "busyCategory",
         (select code from public.categories order by sort_order offset 8 limit 1) as "quietCategory"`,
    )
    return rows[0]!
  })
  await db.runScript('vacuum analyze')
  const seconds = ((performance.now() - start) / 1000).toFixed(1)
  console.log(`${posts.toLocaleString('en')} posts made in ${seconds} s`)
  return { db, sample }
}

/** Returns the app's reads, sent as the given member. */
async function connect(port: number, readerId: string): Promise<Record<string, Read>> {
  const url = `http://127.0.0.1:${port}`
  const key = await anonKey(SECRET)
  const token = await signAccessToken({ role: 'authenticated', sub: readerId, aal: 'aal1' }, SECRET)
  // The app creates its client for signed-out readers from these variables.
  Object.assign(process.env, { EXPO_PUBLIC_SUPABASE_URL: url, EXPO_PUBLIC_SUPABASE_ANON_KEY: key })
  return loadAppReads(createClient(url, key, { accessToken: async () => token }))
}

/**
 * Returns the times of a read's requests, for each community and run. The communities take turns,
 * so that a short load on the machine doesn't look like growth.
 */
async function measure(backend: Backend, communities: Community[], read: Read) {
  const times = communities.map((): number[][] => [])
  for (let n = -3; n < RUNS; n++) {
    for (const [place, { db, sample }] of communities.entries()) {
      const clock = timed(db)
      backend.db = clock.db
      await read(sample, n)
      if (n >= 0) times[place]!.push(clock.times)
    }
  }
  return times
}

/** Wraps a database, to record how long each transaction of its callers takes. */
function timed(db: Database) {
  const times: number[] = []
  const clocked: Database = Object.create(db, {
    asCaller: {
      value: ((claims, work, request) =>
        db.asCaller(
          claims,
          async (tx) => {
            const start = performance.now()
            const result = await work(tx)
            times.push(performance.now() - start)
            return result
          },
          request,
        )) satisfies Database['asCaller'],
    },
  })
  return { db: clocked, times }
}

const sum = (times: number[]) => times.reduce((total, time) => total + time, 0)

const sorted = (times: number[]) => times.sort((a, b) => a - b)

const percentile = (ordered: number[], part: number) =>
  ordered[Math.min(ordered.length - 1, Math.floor(ordered.length * part))]!

const ms = (time: number) => time.toFixed(time < 10 ? 1 : 0)

const row = (name: string, cells: string[], last: string) =>
  name.padEnd(38) + cells.map((cell) => cell.padStart(14)).join('') + last.padStart(8)
