import { spawn } from 'node:child_process'

import { createClient, type SupabaseClient } from '@supabase/supabase-js'

import type { Database } from '@/lib/core/backend/database.types'

export type Client = SupabaseClient<Database>

export interface TestBackend {
  url: string
  anonKey: string
  serviceKey: string
  /** A client with a session of its own: nobody is signed in until the test does it. */
  client(): Client
  /** An operator's client, which bypasses row-level security. */
  operator(): Client
  /** Runs a statement as the owner of the database, like operators in the SQL editor. */
  sql<Row = Record<string, unknown>>(statement: string): Promise<Row[]>
  /** Signs in a new account by mailed code, as the app does; it has no profile yet. */
  signUp(email?: string): Promise<{ client: Client; id: string; email: string }>
  close(): Promise<void>
}

interface ReadyMessage {
  type: 'ready'
  port: number
  url: string
  anonKey: string
  serviceKey: string
}

let accounts = 0

/**
 * Starts a backend of its own for a test file: the migrated schema in memory, without the
 * demo community. Other `args`, which are those of `npm run backend`, replace the default ones.
 *
 *     let backend: TestBackend
 *     beforeAll(async () => { backend = await startBackend() }, START_TIMEOUT)
 *     afterAll(() => backend.close())
 */
export async function startBackend(
  args: string[] = ['--memory', '--no-seed'],
): Promise<TestBackend> {
  const child = spawn(
    process.execPath,
    ['--import', 'tsx', 'dev/backend/main.ts', '--port', '0', ...args],
    { cwd: process.cwd(), stdio: ['ignore', 'pipe', 'pipe', 'ipc'] },
  )
  let output = ''
  child.stdout?.on('data', (text) => (output = (output + text).slice(-4000)))
  child.stderr?.on('data', (text) => (output = (output + text).slice(-4000)))

  const ready = await new Promise<ReadyMessage>((resolve, reject) => {
    child.on('message', (message) => {
      if ((message as ReadyMessage).type === 'ready') resolve(message as ReadyMessage)
    })
    child.once('exit', (code) => reject(new Error(`The backend ended (${code}).\n${output}`)))
  })

  const connect = (key: string): Client =>
    createClient<Database>(ready.url, key, {
      auth: { persistSession: false, autoRefreshToken: false },
      realtime: { transport: WebSocket },
    })

  return {
    url: ready.url,
    anonKey: ready.anonKey,
    serviceKey: ready.serviceKey,
    client: () => connect(ready.anonKey),
    operator: () => connect(ready.serviceKey),
    sql: (statement) => runSql(ready, statement),
    async signUp(email = `member${++accounts}@example.com`) {
      const client = connect(ready.anonKey)
      const sent = await client.auth.signInWithOtp({
        email,
        options: { captchaToken: 'preview-captcha-test' },
      })
      if (sent.error) throw sent.error
      const mail = await fetch(`${ready.url}/mailbox/latest?email=${encodeURIComponent(email)}`)
      const { code } = (await mail.json()) as { code: string }
      const { data, error } = await client.auth.verifyOtp({ email, token: code, type: 'email' })
      if (error) throw error
      return { client, id: data.user!.id, email }
    },
    close: () =>
      new Promise((resolve) => {
        child.once('exit', () => resolve())
        child.kill()
      }),
  }
}

/** Posts a statement to the SQL editor of a local backend and returns its rows. */
export async function runSql<Row>(
  { url, serviceKey }: Pick<TestBackend, 'url' | 'serviceKey'>,
  statement: string,
): Promise<Row[]> {
  const reply = await fetch(`${url}/sql`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${serviceKey}` },
    body: statement,
  })
  const answer = await reply.json()
  if (!reply.ok) throw new Error(answer.message)
  return answer
}

/** Enough for a first start, which builds the database snapshot. */
export const START_TIMEOUT = 90_000
