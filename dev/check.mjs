// `npm test`: runs every check of the project.
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { findBrowser } from './browser.mjs'
import { installPackages, root } from './packages.mjs'

installPackages()

const scratch = mkdtempSync(join(tmpdir(), 'tandrelix-'))
process.on('exit', () => rmSync(scratch, { recursive: true, force: true }))
const env = {
  ...process.env,
  EXPO_OFFLINE: '1',
  EXPO_NO_TELEMETRY: '1',
  EXPO_NO_DOTENV: '1',
  CI: '1',
}
const result = { passed: 0, failed: 0 }

// What several steps need: the router's types, and the database that the backends start from.
await step('Route types', 'expo', ['customize', 'tsconfig.json'])
await step('Database', 'node', ['--import', 'tsx', 'dev/backend/main.ts', '--snapshot-only'])

await Promise.all([
  sequence(
    ['Types', 'tsc', ['--noEmit']],
    ['Lint', 'eslint', ['.', '--max-warnings', '0']],
    ['Formatting', 'prettier', ['--check', '--log-level', 'warn', '.']],
    ['Released migrations', 'node', ['dev/releasedMigrations.mjs']],
    ['Backend types', 'node', ['--import', 'tsx', 'dev/types.ts', '--check']],
    [
      'Android bundle',
      'expo',
      ['export', '--platform', 'android', '--output-dir', join(scratch, 'android')],
    ],
    ['Android project', 'node', ['dev/android/check.mjs']],
  ),
  sequence(['Tests', jest('jest.config.js', '--maxWorkers=4')], ['Browser tests', browserTests]),
])

console.log(`\n${result.passed} passed, ${result.failed} failed`)
process.exitCode = result.failed ? 1 : 0

/** Runs steps one after another. A failed step doesn't stop the following ones. */
async function sequence(...steps) {
  for (const [name, command, args] of steps) {
    await (typeof command === 'function' ? command(name) : step(name, command, args))
  }
}

async function step(name, command, args, options) {
  const { ok } = await run(name, command, args, options)
  result[ok ? 'passed' : 'failed'] += 1
  return ok
}

/** Runs `node` or the command of an installed package. Prints the output if the command fails. */
function run(name, command, args, options = {}) {
  const start = Date.now()
  const program = command === 'node' ? [] : [join(root, 'node_modules/.bin', command)]
  return new Promise((resolve) => {
    const child = spawn(process.execPath, [...program, ...args], { cwd: root, env, ...options })
    let output = ''
    child.stdout.on('data', (text) => (output += text))
    child.stderr.on('data', (text) => (output += text))
    child.on('close', (code) => {
      const ok = code === 0
      const seconds = Math.round((Date.now() - start) / 1000)
      if (!ok) console.log(`\n${output.trim()}\n`)
      console.log(`${ok ? '✓' : '✗'} ${name} (${seconds} s)`)
      resolve({ ok, output })
    })
  })
}

/** Returns a step that runs Jest and adds the counts of its tests to the total. */
function jest(config, ...args) {
  return async (name) => {
    const report = join(scratch, `${name}.json`)
    const { ok } = await run(name, 'jest', [
      '--config',
      config,
      '--json',
      '--outputFile',
      report,
      '--silent',
      '--reporters=default',
      ...args,
    ])
    const counts = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : null
    result.passed += counts?.numPassedTests ?? 0
    // If a suite can't be loaded, Jest reports no failed test, but it is a failure all the same.
    result.failed += Math.max(counts?.numFailedTests ?? 0, ok ? 0 : 1)
  }
}

async function browserTests(name) {
  env.CHROMIUM = findBrowser()
  await jest('e2e/jest.config.js')(name)
}
