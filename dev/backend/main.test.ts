/*
 * Starts the real command in a child process and checks what a developer reads when the start
 * fails. The runs use an unseeded database in memory, and each test gets its own temporary folder
 * for SQL files.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { START_TIMEOUT } from '@/dev/testing/backend'

let folder: string
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'backend-'))))
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * `spawnSync` blocks until the child ends, so this suits only starts that fail; a backend that
 * came up would keep running.
 */
function start(...args: string[]) {
  const command = ['--import', 'tsx', 'dev/backend/main.ts', '--memory', '--no-seed', ...args]
  const { status, stderr } = spawnSync(process.execPath, command, { encoding: 'utf8' })
  return { status, message: stderr.trim() }
}

it.each([
  ['a syntax error', 'select 1;\n\nselct 2;', 'line 3: syntax error at or near "selct"'],
  [
    'a statement that fails when it runs',
    "create table t (n int);\n-- it's; here\ninsert into t\n values (1 / 0);",
    'line 2: division by zero',
  ],
])(
  'names file and line of %s',
  (_, sql, message) => {
    const file = join(folder, 'bad.sql')
    writeFileSync(file, sql)
    expect(start('--port', '0', '--sql', file)).toEqual({
      status: 1,
      message: `bad.sql, ${message}`,
    })
  },
  START_TIMEOUT,
)

it(
  'says what to do about a taken port',
  async () => {
    // Takes a free port and holds it while the child tries to listen there.
    const other = createServer()
    await new Promise<void>((resolve) => other.listen(0, '127.0.0.1', resolve))
    const { port } = other.address() as AddressInfo
    const { status, message } = start('--port', String(port))
    other.close()
    expect(status).toBe(1)
    expect(message).toBe(
      `Port ${port} is in use. Stop that program, or choose another with --port.`,
    )
  },
  START_TIMEOUT,
)
