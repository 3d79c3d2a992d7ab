import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { createReadStream, existsSync, mkdtempSync, statSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join, normalize } from 'node:path'

declare global {
  var appServer: Server
  var appBackend: ChildProcess
}

const BACKEND_PORT = process.env.E2E_BACKEND_PORT ?? '54391'
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.png': 'image/png',
  '.ttf': 'font/ttf',
}

/** The built app over a backend of its own with the demo community, both gone after the tests. */
export default async function start() {
  const build = process.env.APP_BUILD ?? buildApp()
  globalThis.appBackend = spawn(
    process.execPath,
    ['--import', 'tsx', 'dev/backend/main.ts', '--memory', '--port', BACKEND_PORT],
    { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] },
  )
  const backend = new Promise<{ url: string }>((resolve, reject) => {
    globalThis.appBackend.once('message', (message) => resolve(message as { url: string }))
    globalThis.appBackend.once('exit', () => reject(new Error('The backend did not start.')))
  })

  const server = createServer((request, response) => {
    const path = normalize(new URL(request.url ?? '/', 'http://app').pathname)
    const file = join(build, path)
    const found = existsSync(file) && statSync(file).isFile() ? file : join(build, 'index.html')
    response.setHeader('Content-Type', TYPES[extname(found)] ?? 'application/octet-stream')
    createReadStream(found).pipe(response)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  globalThis.appServer = server
  const address = server.address()
  if (address === null || typeof address === 'string') throw new Error('The app has no port.')
  process.env.APP_URL = `http://localhost:${address.port}`
  process.env.BACKEND_URL = (await backend).url
}

function buildApp(): string {
  const folder = mkdtempSync(join(tmpdir(), 'tandrelix-web-'))
  const build = join(folder, 'build')
  const { status } = spawnSync(
    process.execPath,
    ['node_modules/expo/bin/cli', 'export', '--platform', 'web', '--output-dir', build],
    {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: {
        ...process.env,
        EXPO_OFFLINE: '1',
        // The bundler's shared cache would keep the addresses of an earlier build.
        TMPDIR: folder,
        EXPO_PUBLIC_SUPABASE_URL: `http://127.0.0.1:${BACKEND_PORT}`,
      },
    },
  )
  if (status !== 0) throw new Error('The app could not be built for the browser.')
  return build
}
