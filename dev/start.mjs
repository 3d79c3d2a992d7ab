// `npm start`: runs the local backend and the app in the browser until Ctrl-C. Arguments, as in
// `npm start -- --reset`, are passed to the backend.
import { spawn, spawnSync } from 'node:child_process'
import { createServer } from 'node:net'

import { fail, installPackages, root } from './packages.mjs'

const appPort = portOf('APP_PORT', 8081)
const backendPort = portOf('BACKEND_PORT', 54321)
const appAddress = `http://localhost:${appPort}`

installPackages()
await expectFree(appPort, 'APP_PORT')
await expectFree(backendPort, 'BACKEND_PORT')

spawnSync(process.execPath, ['dev/lab/build.mjs', 'public'], { cwd: root, stdio: 'inherit' })

const children = []
let ending = false
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => end(0))
if (process.env.npm_lifecycle_event) {
  // npm sends signals to a shell, which exits without passing them on: watch for that instead.
  const parent = process.ppid
  setInterval(() => process.ppid !== parent && end(0), 500).unref()
}

const backend = run(
  '--import',
  'tsx',
  'dev/backend/main.ts',
  '--port',
  String(backendPort),
  ...process.argv.slice(2),
)
const { url: backendAddress } = await new Promise((resolve) => {
  backend.on('message', (message) => {
    if (message.type === 'ready') resolve(message)
  })
})

run(
  '--import',
  './dev/endWithParent.mjs',
  'node_modules/expo/bin/cli',
  'start',
  '--port',
  String(appPort),
)
process.stdout.write('Building the app …\n')
await untilBuilt()
console.log(`
  雲櫃手記   ${appAddress}
  Mailbox    ${backendAddress}/mailbox

  Sign in as a member of the demo community, for example mika@tandrelix.example: ask for a
  code in the app and read it in the mailbox. Ctrl-C ends everything.
`)
openBrowser()

function run(...args) {
  const child = spawn(process.execPath, args, {
    cwd: root,
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    env: {
      ...process.env,
      EXPO_OFFLINE: '1',
      EXPO_NO_TELEMETRY: '1',
      // `.env` holds the hosted project's settings, which don't fit the local backend.
      EXPO_NO_DOTENV: '1',
      EXPO_PUBLIC_SUPABASE_URL:
        process.env.EXPO_PUBLIC_SUPABASE_URL ?? `http://127.0.0.1:${backendPort}`,
      EXPO_PUBLIC_CABINET_LAB_URL: process.env.EXPO_PUBLIC_CABINET_LAB_URL ?? `${appAddress}/`,
      EXPO_PUBLIC_PUSH_PROJECT_ID: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID ?? 'preview',
    },
  })
  children.push(child)
  child.on('exit', (code) => end(code ?? 1))
  return child
}

function end(code) {
  if (ending) return
  ending = true
  for (const child of children) child.kill('SIGTERM')
  setTimeout(() => {
    // SIGTERM has no effect while the database runs an endless statement.
    for (const child of children) child.kill('SIGKILL')
    process.exit(code)
  }, 3000).unref()
  Promise.all(
    children.map((child) => child.exitCode ?? new Promise((resolve) => child.on('exit', resolve))),
  ).then(() => process.exit(code))
}

function portOf(variable, standard) {
  const port = Number(process.env[variable] || standard)
  if (Number.isInteger(port) && port > 0 && port < 65536) return port
  fail(`${variable} takes a port number, not "${process.env[variable]}".`)
}

function expectFree(port, variable) {
  return new Promise((resolve) => {
    const probe = createServer()
    probe.once('error', () =>
      fail(
        `Port ${port} is in use, perhaps by another "npm start". Stop that one, or choose another port: ${variable}=${port + 10} npm start`,
      ),
    )
    probe.listen(port, '127.0.0.1', () => probe.close(resolve))
  })
}

/** Resolves when the app is bundled: only then does the server respond with the page's script. */
async function untilBuilt() {
  for (;;) {
    try {
      const page = await (await fetch(appAddress)).text()
      const script = /<script src="([^"]+)"/.exec(page)?.[1]
      if (script) {
        await (await fetch(new URL(script.replaceAll('&amp;', '&'), appAddress))).arrayBuffer()
        return
      }
    } catch {
      // The server is not up yet.
    }
    await new Promise((resolve) => setTimeout(resolve, 500))
  }
}

function openBrowser() {
  if (process.env.CI || process.env.BROWSER === 'none') return
  const [command, ...args] = {
    darwin: ['open'],
    win32: ['cmd', '/c', 'start', ''],
  }[process.platform] ?? ['xdg-open']
  // Without a browser this fails silently: the terminal shows the address.
  spawn(command, [...args, appAddress], { stdio: 'ignore', detached: true })
    .on('error', () => {})
    .unref()
}
