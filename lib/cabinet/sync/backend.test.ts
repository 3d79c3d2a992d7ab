/*
 * Runs the sync's database calls against a fake `fetch` and a fake Supabase session. Before each
 * test, the member is signed in again, the access token goes back to `old` and the recorded
 * headers are emptied. A refresh changes the token to `new`, so `tokens` shows which one a request
 * carried. The tests share one `rpc` object, made for the user id that the fake session returns.
 */
import { cabinetSyncRpc, getCabinetSyncConfig } from '@/lib/cabinet/sync/backend'
import { supabase } from '@/lib/core/backend/supabase'
import { beginAs, people } from '@/lib/shell/fixture/members'

// Jest hoists this above the imports, so modules that read the address while loading already get
// this one. Its path `/start` must not show up in the sync address, which is built from the
// origin.
jest.mock('@/lib/core/settings', () => {
  const { settings } = jest.requireActual('@/lib/core/settings')
  return { settings: { ...settings, cabinetLabUrl: 'https://lab.example/start' } }
})
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: { auth: { getSession: jest.fn(), refreshSession: jest.fn() } },
}))

const auth = jest.mocked(supabase.auth)
const fetchMock = jest.fn<Promise<Response>, [string, RequestInit]>()
const tokens: string[] = []

const reply = (status: number, body: unknown = {}, headers: Record<string, string> = {}) =>
  ({
    status,
    ok: status < 300,
    json: async () => body,
    headers: { get: (name: string) => headers[name] ?? null },
  }) as unknown as Response

beforeEach(() => {
  beginAs(people.member)
  let token = 'old'
  // Set anew before each test, which also replaces the error result that the network error test
  // installs.
  auth.getSession.mockImplementation((async () => ({
    data: { session: { access_token: token, user: { id: 'mei' } } },
    error: null,
  })) as unknown as typeof auth.getSession)
  auth.refreshSession.mockImplementation((async () => {
    token = 'new'
    return { error: null }
  }) as unknown as typeof auth.refreshSession)
  tokens.length = 0
  fetchMock.mockReset()
  globalThis.fetch = ((address: string, init: RequestInit) => {
    tokens.push((init.headers as Record<string, string>).Authorization ?? '')
    return fetchMock(address, init)
  }) as typeof fetch
})

const config = getCabinetSyncConfig()!
/**
 * `isCurrent` always agrees here, so a 401 after a change of member comes from the guest mode
 * check.
 */
const rpc = cabinetSyncRpc(config, 'mei', () => true)

test('a read sends the known revision and the supported schema version', async () => {
  fetchMock.mockResolvedValue(reply(200, { status: 'empty' }))
  expect(await rpc.get(null)).toEqual({ status: 'empty' })
  const [address, { body }] = fetchMock.mock.calls[0]!
  expect(address).toBe('http://127.0.0.1:54321/rest/v1/rpc/get_cabinet_layout')
  expect(body).toBe('{"p_known_revision":null,"p_supported_schema_version":2}')
  expect(config.source).toEqual({
    url: 'https://lab.example/cabinet-sync-v1/?embed=app&workspace=1&preview=1',
    origin: 'https://lab.example',
  })
})

test('an expired access token is refreshed once per call', async () => {
  fetchMock.mockResolvedValueOnce(reply(401)).mockResolvedValueOnce(reply(200, { status: 'empty' }))
  expect(await rpc.get('1')).toEqual({ status: 'empty' })
  expect(tokens).toEqual(['Bearer old', 'Bearer new'])
  // The token is already `new` now. This call sends two more requests, before and after its own
  // refresh, which makes four.
  fetchMock.mockResolvedValue(reply(401))
  await expect(rpc.get('1')).rejects.toMatchObject({ status: 401 })
  expect(tokens).toHaveLength(4)
})

// The date in the second row loses its milliseconds and ages until its test runs, so `closeTo(10,
// -1)` accepts a difference below five seconds.
test.each([
  ['30', 30],
  [new Date(Date.now() + 10_000).toUTCString(), expect.closeTo(10, -1)],
  ['Thu, 01 Jan 1970 00:00:00 GMT', 0],
  ['soon', undefined],
  [undefined, undefined],
])('reads the Retry-After header "%s"', async (text, seconds) => {
  fetchMock.mockResolvedValue(reply(503, {}, text === undefined ? {} : { 'Retry-After': text }))
  await expect(rpc.get('1')).rejects.toMatchObject({ status: 503, retryAfterSeconds: seconds })
})

test('a response that arrives after the member signed out is discarded', async () => {
  fetchMock.mockImplementation(async () => {
    beginAs(people.visitor)
    return reply(200, { status: 'empty' })
  })
  // The first call fails after its response, the second before it sends anything, hence a single
  // `fetch`.
  await expect(rpc.get('1')).rejects.toMatchObject({ status: 401 })
  await expect(rpc.get('1')).rejects.toMatchObject({ status: 401 })
  expect(fetchMock).toHaveBeenCalledTimes(1)
})

test('a network error during the token refresh doesn’t count as a 401', async () => {
  const error = new Error('Network request failed')
  auth.getSession.mockResolvedValue({ data: { session: null }, error } as never)
  await expect(rpc.get('1')).rejects.toBe(error)
})

test('a call times out after twelve seconds', async () => {
  jest.useFakeTimers()
  fetchMock.mockImplementation(
    (_address, { signal }) =>
      new Promise((_resolve, reject) =>
        signal?.addEventListener('abort', () => reject(new Error('aborted'))),
      ),
  )
  // The expectation is attached before the clock moves, so the rejection already has a handler
  // when it happens.
  const call = expect(rpc.get('1')).rejects.toThrow('aborted')
  await jest.advanceTimersByTimeAsync(12_000)
  await call
  jest.useRealTimers()
})
