import type { Session } from '@supabase/supabase-js'

import {
  authSessionId,
  authSessionReplaced,
  retainAuthSession,
  sameAuthSession,
  sessionNeedsSecondFactor,
  unannouncedOpaqueSessionChange,
} from '@/lib/core/session/authSession'
import { useSessionStore } from '@/lib/core/session/session'

type Listener = (event: string, session: Session | null) => void
const mockListeners = new Set<Listener>()

jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: {
    auth: {
      onAuthStateChange: (listener: Listener) => {
        mockListeners.add(listener)
        return { data: { subscription: { unsubscribe: () => mockListeners.delete(listener) } } }
      },
    },
  },
}))

const announce = (event: string, session: Session | null) =>
  mockListeners.forEach((listener) => listener(event, session))
const store = (session: Session | null) => useSessionStore.getState().setAuth(session, null)

const token = (claims: object, salt = '') =>
  `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.sign${salt}`

function session(claims: object, { user = 'mei', salt = '', factors = [] as string[] } = {}) {
  return {
    access_token: token(claims, salt),
    user: { id: user, factors: factors.map((status) => ({ status })) },
  } as unknown as Session
}

const first = session({ session_id: 'one' })
const refreshed = session({ session_id: 'one' }, { salt: '2' })
const second = session({ session_id: 'two' })
const opaque = session({})
const opaqueAgain = session({}, { salt: '2' })

test.each([
  ['one verified factor', { aal: 'aal1' }, ['verified', 'unverified'], true],
  ['unverified factors only', { aal: 'aal1' }, ['unverified'], false],
  ['a second factor that was entered', { aal: 'aal2' }, ['verified'], false],
  ['a token without an `aal` claim', {}, ['verified'], false],
])('whether a second factor is due: %s', (_name, claims, factors, due) =>
  expect(sessionNeedsSecondFactor(session(claims, { factors }))).toBe(due),
)

test('a claim is read only from complete tokens without padding', () => {
  const [head, payload] = token({ session_id: 'id-ÿ?>' }).split('.')
  const idOf = (access_token: string) => authSessionId({ access_token, user: { id: 'mei' } })

  expect(idOf(token({ session_id: 'one~~?>' }))).toBe('one~~?>')
  expect(idOf(`${head}.${payload}`)).toBeNull()
  expect(idOf(`${head}.${payload}.x.y`)).toBeNull()
  expect(idOf(`${head}.${payload}=.x`)).toBeNull()
  expect(idOf(`${head}.bm90IGpzb24.x`)).toBeNull()
  expect(idOf(token({ session_id: 7 }))).toBeNull()
  expect(authSessionId(null)).toBeNull()
})

test('sign-ins are told apart by user and id, not by token', () => {
  expect(sameAuthSession(first, refreshed)).toBe(true)
  expect(sameAuthSession(first, second)).toBe(false)
  expect(sameAuthSession(first, session({ session_id: 'one' }, { user: 'kai' }))).toBe(false)
  expect(sameAuthSession(opaque, opaqueAgain)).toBe(true)
  expect(sameAuthSession(null, undefined)).toBe(true)
  expect(sameAuthSession(first, null)).toBe(false)
})

test.each([
  ['SIGNED_OUT', first, first, true],
  ['SIGNED_IN', first, refreshed, false],
  ['SIGNED_IN', first, second, true],
  ['SIGNED_IN', opaque, opaqueAgain, true],
  ['SIGNED_IN', opaque, opaque, false],
  ['TOKEN_REFRESHED', opaque, opaqueAgain, false],
] as const)('whether %s replaces a sign-in (case %#)', (event, held, next, replaced) =>
  expect(authSessionReplaced(held, next, event)).toBe(replaced),
)

test('only a session without an id can change unannounced', () => {
  expect(unannouncedOpaqueSessionChange(opaque, opaqueAgain, null)).toBe(true)
  expect(unannouncedOpaqueSessionChange(opaque, opaqueAgain, opaqueAgain)).toBe(false)
  expect(unannouncedOpaqueSessionChange(opaque, opaque, null)).toBe(false)
  expect(unannouncedOpaqueSessionChange(first, refreshed, null)).toBe(false)
  expect(unannouncedOpaqueSessionChange(null, opaque, null)).toBe(false)
})

describe('a held sign-in', () => {
  test('outlives refreshes, failed ones too, and ends for good with another sign-in', () => {
    store(first)
    const hold = retainAuthSession(first)
    announce('INITIAL_SESSION', null)
    expect(hold.isCurrent()).toBe(true)
    announce('TOKEN_REFRESHED', refreshed)
    store(refreshed)
    expect(hold.isCurrent()).toBe(true)

    store(second)
    store(first)
    expect(hold.isCurrent()).toBe(false)
    hold.release()
    expect(mockListeners.size).toBe(0)
  })

  test('ends when a sign-out is announced before the store knows', () => {
    store(first)
    const hold = retainAuthSession(first)
    announce('SIGNED_OUT', null)
    expect(hold.isCurrent()).toBe(false)
    hold.release()
  })

  test('without an id it ends when the token changes unannounced', () => {
    store(opaque)
    const announced = retainAuthSession(opaque)
    announce('TOKEN_REFRESHED', opaqueAgain)
    store(opaqueAgain)
    expect(announced.isCurrent()).toBe(true)

    store(opaque)
    const unannounced = retainAuthSession(opaque)
    store(opaqueAgain)
    expect(unannounced.isCurrent()).toBe(false)
    announced.release()
    unannounced.release()
  })

  test('is never current when somebody else is signed in, or after its release', () => {
    store(second)
    const wrong = retainAuthSession(first)
    store(first)
    expect(wrong.isCurrent()).toBe(false)
    wrong.release()

    const released = retainAuthSession(first)
    released.release()
    expect(released.isCurrent()).toBe(false)
  })
})
