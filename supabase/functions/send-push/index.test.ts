/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
type Handler = (request: Request) => Promise<Response>

const NEW_PROJECT = { SUPABASE_SECRET_KEYS: '{"default":"secret-1","spare":"secret-2"}' }
const OLD_PROJECT = { SUPABASE_SERVICE_ROLE_KEY: 'service' }

/** The function as it runs in a project with these settings. */
function deploy(settings: Record<string, string>): Handler {
  let handler!: Handler
  const env = { SUPABASE_URL: 'https://project.example', ...settings } as Record<string, string>
  const runtime = {
    env: { get: (name: string) => env[name] },
    serve: (h: Handler) => (handler = h),
  }
  Object.assign(globalThis, { Deno: runtime })
  jest.isolateModules(() => jest.requireActual('./index'))
  return handler
}

test.each([
  ['the secret key', NEW_PROJECT, 'secret-1', 200],
  ['another secret key', NEW_PROJECT, 'secret-2', 200],
  ['the service key of an older project', OLD_PROJECT, 'service', 200],
  ['a public key', { ...NEW_PROJECT, ...OLD_PROJECT }, 'public', 401],
  ['no key', NEW_PROJECT, undefined, 401],
  ['no key, in a project without any', {}, undefined, 401],
])('a caller with %s', async (_name, settings, key, status) => {
  const database = jest.spyOn(globalThis, 'fetch').mockResolvedValue(Response.json([]))
  const headers: HeadersInit = key ? { apikey: key } : {}
  const answer = await deploy(settings)(new Request('https://project.example', { headers }))
  expect(answer.status).toBe(status)
  const asked = database.mock.calls.map(([, init]) => new Headers(init?.headers).get('apikey'))
  expect(asked).toEqual(status === 200 ? [key] : [])
  database.mockRestore()
})
