import type AsyncStorage from '@react-native-async-storage/async-storage'
import type { AuthChangeEvent, Session } from '@supabase/supabase-js'
import { MutationObserver } from '@tanstack/react-query'
import { AppState } from 'react-native'

import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session/session'

import { beginAs, people, profileOf, sessionOf } from '@/lib/shell/fixture/members'
import { IMAGE_CACHE_OWNER_KEY } from '@/lib/shell/imageCacheOwner'
import { peekReturnTo, setReturnTo } from '@/lib/shell/returnPath'
import { START_PATIENCE_MS, startSessionBootstrap } from '@/lib/shell/sessionBootstrap'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')

const mockClearNotifications = jest.fn(async () => {})
jest.mock('expo-notifications', () => ({
  dismissAllNotificationsAsync: () => mockClearNotifications(),
}))
const mockClearPictures = jest.fn(async () => true)
jest.mock('expo-image', () => ({
  Image: { clearDiskCache: () => mockClearPictures(), clearMemoryCache: async () => true },
}))
const mockAuth = {
  getSession: jest.fn(),
  listener: (_event: AuthChangeEvent, _session: Session | null) => {},
  levels: { currentLevel: 'aal1', nextLevel: 'aal1' },
}
const mockProfile = jest.fn()
const mockFlags = jest.fn(async () => ({ data: [], error: null }))
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: {
    auth: {
      getSession: () => mockAuth.getSession(),
      mfa: {
        getAuthenticatorAssuranceLevel: async () => ({ data: mockAuth.levels, error: null }),
      },
      onAuthStateChange: (listener: typeof mockAuth.listener) => {
        mockAuth.listener = listener
        return { data: { subscription: { unsubscribe: () => {} } } }
      },
    },
    rpc: () => ({
      single: () => mockProfile(),
      abortSignal: () => ({ throwOnError: async () => ({ data: [] }) }),
    }),
    from: () => ({ select: () => mockFlags() }),
  },
}))

const mei = sessionOf('mei')
const found = { data: profileOf('mei'), error: null, status: 200 }
const unanswered = {
  data: null,
  error: { code: '', message: 'TypeError: Network request failed' },
  status: 0,
}
const secondFactorDue = {
  data: null,
  error: { code: '42501', message: '需完成兩步驟驗證（AAL2）才能執行此操作' },
  status: 403,
}
const unreadable = {
  data: { session: null },
  error: { __isAuthError: true, name: 'AuthRetryableFetchError', status: 0, message: '' },
}
const holds = (session: Session | null) => ({ data: { session }, error: null })

const wait = (ms = 0) => jest.advanceTimersByTimeAsync(ms)
const announce = async (event: AuthChangeEvent, session: Session | null) => {
  mockAuth.listener(event, session)
  await wait()
}
const now = () => {
  const { session, profile, loading, bootError, mfaRequired } = useSessionStore.getState()
  return { user: session?.user.id, profile: profile?.id, loading, bootError, mfaRequired }
}
const inside = { user: 'mei', profile: 'mei', loading: false, bootError: false, mfaRequired: false }
const signedOut = { ...inside, user: undefined, profile: undefined }
const atChallenge = { ...inside, profile: undefined, mfaRequired: true }
const atBootError = { ...signedOut, loading: true, bootError: true }

const onRevalidating = jest.fn()
let running: ReturnType<typeof startSessionBootstrap> | undefined
let returnToForeground = () => {}

async function start(...reads: object[]) {
  for (const read of reads) mockAuth.getSession.mockResolvedValueOnce(read)
  running = startSessionBootstrap(onRevalidating)
  await wait()
  return running
}

/** Signs a member in and then cuts the network. */
async function loseNetwork() {
  await start(holds(mei))
  mockProfile.mockResolvedValue(unanswered)
  await announce('USER_UPDATED', mei)
  await wait(1200)
  mockProfile.mockClear()
}

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
  jest.spyOn(console, 'warn').mockImplementation()
  jest.spyOn(AppState, 'addEventListener').mockImplementation((_type, listener) => {
    returnToForeground = () => listener('active')
    return { remove: () => {} } as ReturnType<typeof AppState.addEventListener>
  })
  void storage.clear()
  mockAuth.levels = { currentLevel: 'aal1', nextLevel: 'aal1' }
  mockAuth.getSession.mockReset().mockResolvedValue(holds(mei))
  mockProfile.mockReset().mockResolvedValue(found)
  beginAs(people.stillUnknown)
})
afterEach(() => {
  running?.stop()
  jest.useRealTimers()
})

// Must be the first test: only the first member of a run has their feed prefetched.
test('a feed that is still being prefetched at the sign-out is not kept', async () => {
  mockFlags.mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 100))
    return { data: [], error: null }
  })
  await start(holds(mei))
  expect(now()).toEqual(inside)
  await announce('SIGNED_OUT', null)
  await wait(100)
  expect(queryClient.getQueryCache().findAll({ queryKey: ['feed'] })).toEqual([])
})

test('a member is loaded once, although their session is reported twice', async () => {
  await start(holds(mei))
  expect(now()).toEqual(inside)
  await announce('INITIAL_SESSION', mei)
  expect(mockProfile).toHaveBeenCalledTimes(1)
})

test('nobody is signed in on a new phone', async () => {
  await start(holds(null))
  await announce('INITIAL_SESSION', null)
  expect(now()).toEqual(signedOut)
  expect(mockProfile).not.toHaveBeenCalled()
})

test('no profile is read before the second factor', async () => {
  mockAuth.levels = { currentLevel: 'aal1', nextLevel: 'aal2' }
  await start(holds(mei))
  expect(now()).toEqual(atChallenge)
  expect(mockProfile).not.toHaveBeenCalled()
})

test('a profile that fails to load after a correct code is retried by the challenge', async () => {
  mockAuth.levels = { currentLevel: 'aal1', nextLevel: 'aal2' }
  await start(holds(mei))
  mockAuth.levels = { currentLevel: 'aal2', nextLevel: 'aal2' }
  mockProfile.mockResolvedValue(unanswered)
  await announce('MFA_CHALLENGE_VERIFIED', mei)
  await wait(1200)
  expect(mockProfile).toHaveBeenCalledTimes(3)
  expect(now()).toEqual(atChallenge)
})

test.each([
  [
    'a user without a profile gets in, for onboarding',
    { data: null, error: { code: 'PGRST116' } },
    { ...inside, profile: undefined },
  ],
  [
    'a profile refused for lack of the second factor leads to the challenge',
    secondFactorDue,
    atChallenge,
  ],
])('%s', async (_name, answer, state) => {
  mockProfile.mockResolvedValue(answer)
  await start(holds(mei))
  expect(now()).toEqual(state)
  expect(mockProfile).toHaveBeenCalledTimes(1)
})

test('a response that was cut off does not send a member to onboarding', async () => {
  mockProfile.mockResolvedValue({ data: null, error: null, status: 200 })
  await start(holds(mei))
  expect(now()).toEqual(atBootError)
})

test('a profile is requested three times; then a retry is offered', async () => {
  mockProfile.mockResolvedValue(unanswered)
  const { retry } = await start(holds(mei))
  await wait(1199)
  expect(now()).toMatchObject({ loading: true, bootError: false })
  await wait(1)
  expect(now()).toEqual(atBootError)
  expect(mockProfile).toHaveBeenCalledTimes(3)

  mockProfile.mockResolvedValueOnce(unanswered).mockResolvedValueOnce(unanswered)
  mockProfile.mockResolvedValue(found)
  retry()
  await wait()
  expect(now()).toEqual({ ...atBootError, bootError: false })
  await wait(1200)
  expect(now()).toEqual(inside)
})

test('a retry is offered if the profile takes too long, but a late response counts', async () => {
  mockProfile.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 60_000, found)))
  await start(holds(mei))
  await wait(START_PATIENCE_MS - 1)
  expect(now()).toMatchObject({ loading: true, bootError: false })
  await wait(1)
  expect(now()).toEqual(atBootError)
  await wait(50_000)
  expect(now()).toEqual(inside)
  await wait(START_PATIENCE_MS)
  expect(now()).toEqual(inside)
})

test('whoever retries on a slow line gets in with the first response', async () => {
  const answerLate = () =>
    new Promise((resolve) => setTimeout(resolve, START_PATIENCE_MS + 2000, found))
  mockProfile.mockImplementation(answerLate)
  const { retry } = await start(holds(mei))
  await wait(START_PATIENCE_MS)
  retry()
  await wait(2000)
  expect(now()).toEqual(inside)
})

test('a token refreshed during a retry does not leave the member at the spinner', async () => {
  const { retry } = await start(holds(mei))
  mockProfile.mockResolvedValue({ data: null, error: { code: '42883', message: '' }, status: 404 })
  await announce('USER_UPDATED', mei)
  await wait(1200)
  expect(now()).toEqual({ ...inside, bootError: true })

  mockProfile.mockReset().mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 100))
    return found
  })
  retry()
  await wait(50)
  await announce('TOKEN_REFRESHED', mei)
  await wait(100)
  expect(now()).toEqual(inside)
})

describe('a member whose expired token cannot be refreshed while offline', () => {
  test('is not signed out, and gets in once the network is back', async () => {
    const { retry } = await start(unreadable)
    await announce('INITIAL_SESSION', null)
    expect(now()).toEqual(atBootError)

    mockAuth.getSession.mockRejectedValueOnce(new Error('storage is locked'))
    retry()
    await wait()
    expect(now()).toEqual(atBootError)

    await announce('TOKEN_REFRESHED', mei)
    expect(now()).toEqual(inside)
  })

  test('sees the retry before the auth client gives up', async () => {
    mockAuth.getSession.mockReturnValueOnce(
      new Promise((resolve) => setTimeout(resolve, 25_000, holds(mei))),
    )
    await start()
    await wait(START_PATIENCE_MS - 1)
    expect(now().bootError).toBe(false)
    await wait(1)
    expect(now()).toEqual(atBootError)
    await wait(15_000)
    expect(now()).toEqual(inside)
  })
})

test('a session that the auth service refuses counts as signed out', async () => {
  await start({
    data: { session: null },
    error: { __isAuthError: true, name: 'AuthApiError', status: 400, message: 'Invalid token' },
  })
  expect(now()).toEqual(signedOut)
})

test('a member who is in the app stays there while offline', async () => {
  await loseNetwork()
  expect(now()).toEqual(inside)
  expect(onRevalidating.mock.calls).toEqual([[true]])

  mockAuth.getSession.mockClear().mockResolvedValue(unreadable)
  const tries: number[] = []
  for (let second = 1; second <= 200; second++) {
    await wait(1000)
    if (mockAuth.getSession.mock.calls.length > tries.length) tries.push(second)
  }
  expect(tries).toEqual([5, 15, 35, 75, 135, 195])
  expect(now()).toEqual(inside)

  mockAuth.getSession.mockResolvedValue(holds(mei))
  mockProfile.mockResolvedValue(found)
  returnToForeground()
  await wait()
  expect(onRevalidating.mock.calls).toEqual([[true], [false]])
  await wait(120_000)
  expect(mockAuth.getSession).toHaveBeenCalledTimes(tries.length + 1)
})

test.each([
  ['the profile', holds(mei)],
  ['the session', unreadable],
])('%s cannot be read after a screen has crashed: the member stays in the app', async (_, read) => {
  beginAs(people.member)
  mockProfile.mockResolvedValue(unanswered)
  await start(read)
  await wait(START_PATIENCE_MS)
  expect(now()).toEqual(inside)

  await storage.setItem('draft:v1:mei:post', 'text')
  await announce('SIGNED_OUT', null)
  expect(await storage.getAllKeys()).toEqual([])
})

test('a permanent failure ends the background retries', async () => {
  await loseNetwork()
  mockProfile.mockResolvedValue({ data: null, error: { code: '42883', message: '' }, status: 404 })
  await wait(5000 + 1200)
  expect(now().bootError).toBe(true)
  expect(onRevalidating).toHaveBeenLastCalledWith(false)
})

test('a refreshed token replaces the session without reloading the profile', async () => {
  await start(holds(mei))
  const refreshed = sessionOf('mei', { access_token: 'new' })
  await announce('TOKEN_REFRESHED', refreshed)
  expect(useSessionStore.getState().session).toBe(refreshed)
  expect(mockProfile).toHaveBeenCalledTimes(1)

  const claims = Buffer.from(JSON.stringify({ aal: 'aal1' })).toString('base64url')
  const user = { id: 'mei', factors: [{ status: 'verified' }] }
  await announce('TOKEN_REFRESHED', { access_token: `a.${claims}.b`, user } as Session)
  expect(now()).toEqual(atChallenge)
})

test('a new member stays at the onboarding if a refreshed token is followed by a failure', async () => {
  mockProfile.mockResolvedValueOnce({ data: null, error: { code: 'PGRST116' }, status: 406 })
  await start(holds(mei))
  mockProfile.mockResolvedValue(unanswered)
  await announce('TOKEN_REFRESHED', mei)
  await wait(1200)
  expect(now()).toEqual({ ...inside, profile: undefined })
})

test('a sign-out removes the drafts and cached data, also that of pending requests', async () => {
  await start(holds(mei))
  queryClient.setQueryData(['feed'], ['post'])
  setReturnTo('/messages')
  await storage.setItem('draft:v1:mei:post', 'text')
  await storage.setItem('draft:v1:kai:post', 'text')

  mockProfile.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 100, found)))
  await announce('USER_UPDATED', mei)
  await announce('SIGNED_OUT', null)
  await wait(100)
  expect(now()).toEqual(signedOut)
  expect(queryClient.getQueryData(['feed'])).toBeUndefined()
  expect(peekReturnTo()).toBeNull()
  expect(mockClearNotifications).toHaveBeenCalled()
  expect(await storage.getAllKeys()).toEqual(['draft:v1:kai:post'])
})

test('a choice that waits for an earlier one is not made after the sign-out', async () => {
  await start(holds(mei))
  const vote = jest.fn(() => new Promise((done) => setTimeout(done, 100)))
  for (let taps = 0; taps < 2; taps++) {
    void new MutationObserver(queryClient, { scope: { id: 'votes' }, mutationFn: vote }).mutate()
  }
  await announce('SIGNED_OUT', null)
  await wait(200)
  expect(vote).toHaveBeenCalledTimes(1)
})

test('a sign-in of somebody else removes the cached data of the last member', async () => {
  await start(holds(mei))
  queryClient.setQueryData(['feed'], ['post'])
  mockProfile.mockResolvedValue({ ...found, data: profileOf('kai') })
  await announce('SIGNED_IN', sessionOf('kai'))
  expect(now()).toEqual({ ...inside, user: 'kai', profile: 'kai' })
  expect(queryClient.getQueryData(['feed'])).toBeUndefined()
})

test('a sign-out before the profile was loaded removes drafts and pictures, too', async () => {
  mockProfile.mockResolvedValue(unanswered)
  await start(holds(mei))
  await wait(1200)
  await storage.multiSet([
    ['draft:v1:mei:post', 'text'],
    [IMAGE_CACHE_OWNER_KEY, 'mei'],
  ])
  await announce('SIGNED_OUT', null)
  await wait()
  expect(now()).toEqual(signedOut)
  expect(mockClearPictures).toHaveBeenCalled()
  expect(await storage.getAllKeys()).toEqual([])
})
