import { spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { createReadStream, existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join, normalize } from 'node:path'

declare global {
  var appServer: Server
  var appBackend: ChildProcess
}

const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.ttf': 'font/ttf',
}

/**
 * Builds the app, and starts it with a backend of its own that holds the demo community. Both are
 * gone after the tests. While you write tests, you can reuse a build: set `APP_BUILD` to its
 * folder, and `E2E_BACKEND_PORT` to the port that it was built for.
 */
export default async function start() {
  // Reserves the port during the build: on a busy machine, another process could take it.
  const place = createServer()
  await new Promise<void>((resolve) =>
    place.listen(Number(process.env.E2E_BACKEND_PORT ?? 0), '127.0.0.1', resolve),
  )
  const backendPort = String((place.address() as AddressInfo).port)
  const build = (process.env.APP_BUILD ??= exportApp('.', 'web', {
    EXPO_PUBLIC_CABINET_LAB_URL: 'http://localhost/',
    EXPO_PUBLIC_PUSH_PROJECT_ID: 'preview',
    EXPO_PUBLIC_SUPABASE_URL: `http://127.0.0.1:${backendPort}`,
  }))
  spawnSync(process.execPath, ['dev/lab/build.mjs', build], { stdio: 'inherit' })
  await new Promise((closed) => place.close(closed))
  globalThis.appBackend = spawn(
    process.execPath,
    ['--import', 'tsx', 'dev/backend/main.ts', '--memory', '--port', backendPort],
    { stdio: ['ignore', 'ignore', 'inherit', 'ipc'] },
  )
  const backend = new Promise<{ url: string; serviceKey: string }>((resolve, reject) => {
    globalThis.appBackend.once('message', (message) =>
      resolve(message as { url: string; serviceKey: string }),
    )
    globalThis.appBackend.once('exit', () => reject(new Error('The backend did not start.')))
  })

  globalThis.appServer = await serveBuild(build)
  process.env.APP_URL = addressOf(globalThis.appServer)
  const { url, serviceKey } = await backend
  process.env.BACKEND_URL = url
  process.env.SERVICE_KEY = serviceKey
}

/** Serves a build. Paths that aren't files get the app, whose router finds the screen. */
export async function serveBuild(build: string): Promise<Server> {
  const server = createServer((request, response) => {
    const path = normalize(new URL(request.url ?? '/', 'http://app').pathname)
    const file = join(build, path.endsWith('/') ? `${path}index.html` : path)
    const found = existsSync(file) && statSync(file).isFile() ? file : join(build, 'index.html')
    response.setHeader('Content-Type', TYPES[extname(found)] ?? 'application/octet-stream')
    // Can be cached: the names of these files change with their content.
    if (path.startsWith('/_expo/')) response.setHeader('Cache-Control', 'max-age=31536000')
    createReadStream(found).pipe(response)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return server
}

export const addressOf = (server: Server) =>
  `http://localhost:${(server.address() as AddressInfo).port}`

/** Builds an Expo project, and deletes the build when this process ends. */
export function exportApp(
  project: string,
  platform: 'web' | 'android',
  variables: Record<string, string> = {},
): string {
  const folder = mkdtempSync(join(tmpdir(), 'tandrelix-build-'))
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  const build = join(folder, 'build')
  const options = ['--platform', platform, '--output-dir', build]
  // As for a release: without separate source maps, the bytecode would include debug information.
  if (platform === 'android') options.push('--source-maps')
  const { status } = spawnSync(
    process.execPath,
    [require.resolve('expo/bin/cli'), 'export', ...options],
    {
      cwd: project,
      stdio: ['ignore', 'ignore', 'inherit'],
      env: {
        ...process.env,
        EXPO_OFFLINE: '1',
        EXPO_NO_DOTENV: '1',
        // The bundler's shared cache would keep the backend's URL of an earlier build.
        TMPDIR: folder,
        ...variables,
      },
    },
  )
  if (status !== 0) throw new Error('The app could not be built.')
  return build
}
