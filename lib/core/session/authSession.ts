import type { AuthChangeEvent, Session } from '@supabase/supabase-js'

import { supabase } from '@/lib/core/backend/supabase'
import { useSessionStore } from '@/lib/core/session/session'

/**
 * The fields of a session that identify a sign-in. A sign-in lasts until the user signs out, while
 * its access token changes with every refresh.
 */
export interface SignIn {
  access_token: string
  user: { id: string; factors?: readonly { status: string }[] }
}

type MaybeSignIn = SignIn | null | undefined

const BASE64_URL = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

/** Decodes a text to one character per byte. Returns null if it isn't valid base64url. */
function decodeBase64Url(text: string): string | null {
  let decoded = ''
  let buffer = 0
  let bits = 0
  for (const character of text) {
    const value = BASE64_URL.indexOf(character)
    if (value < 0) return null
    buffer = ((buffer << 6) | value) & 0xfff
    bits += 6
    if (bits < 8) continue
    bits -= 8
    decoded += String.fromCharCode((buffer >> bits) & 0xff)
  }
  return decoded
}

function readClaim(session: MaybeSignIn, name: 'aal' | 'session_id'): string | null {
  try {
    const parts = session?.access_token.split('.') ?? []
    const payload = parts.length === 3 ? decodeBase64Url(parts[1] ?? '') : null
    const claim: unknown = payload && JSON.parse(payload)[name]
    return typeof claim === 'string' && claim ? claim : null
  } catch {
    return null
  }
}

/** Whether the user has set up a second factor, but hasn't entered it in this session yet. */
export function sessionNeedsSecondFactor(session: MaybeSignIn): boolean {
  if (readClaim(session, 'aal') !== 'aal1') return false
  const factors = session?.user?.factors
  return Array.isArray(factors) && factors.some((factor) => factor?.status === 'verified')
}

/** Returns the id of the sign-in, which survives token refreshes. Null if the token has none. */
export function authSessionId(session: MaybeSignIn): string | null {
  return readClaim(session, 'session_id')
}

export function sameAuthSession(a: MaybeSignIn, b: MaybeSignIn): boolean {
  if (!a || !b) return !a && !b
  return a.user.id === b.user.id && authSessionId(a) === authSessionId(b)
}

/** Whether an auth event ends the sign-in of the held session. */
export function authSessionReplaced(
  held: MaybeSignIn,
  next: MaybeSignIn,
  event: AuthChangeEvent,
): boolean {
  if (event === 'SIGNED_OUT' || !sameAuthSession(held, next)) return true
  return (
    event === 'SIGNED_IN' &&
    authSessionId(held) === null &&
    held?.access_token !== next?.access_token
  )
}

/**
 * Whether a session without an id got a new token that no auth event announced. Such a token may
 * belong to another sign-in.
 */
export function unannouncedOpaqueSessionChange(
  previous: MaybeSignIn,
  next: MaybeSignIn,
  announced: MaybeSignIn,
): boolean {
  if (!previous || !next || authSessionId(previous) || authSessionId(next)) return false
  return (
    previous.access_token !== next.access_token && next.access_token !== announced?.access_token
  )
}

/**
 * Listens for auth events. Leaves out the first one if it has no session: the client also sends
 * that when it can't refresh an expired token, for instance while offline. A sign-out has its own
 * event.
 */
export function watchAuthEvents(
  listener: (event: AuthChangeEvent, session: Session | null) => void,
): () => void {
  const { data } = supabase.auth.onAuthStateChange((event, session) => {
    if (event !== 'INITIAL_SESSION' || session) listener(event, session)
  })
  return () => data.subscription.unsubscribe()
}

export interface AuthSessionHold {
  /** False for good once the sign-in has changed. */
  isCurrent: () => boolean
  /** Every hold must be released. */
  release: () => void
}

/** Watches whether the sign-in under which a long task started is still current. */
export function retainAuthSession(session: Session | null): AuthSessionHold {
  const stored = () => useSessionStore.getState().session
  let current = sameAuthSession(session, stored())
  let announced = stored()

  const stopWatchingStore = useSessionStore.subscribe((state) => {
    if (
      !sameAuthSession(session, state.session) ||
      unannouncedOpaqueSessionChange(session, state.session, announced)
    ) {
      current = false
    }
  })
  const stopWatchingAuth = watchAuthEvents((event, next) => {
    if (authSessionReplaced(announced, next, event)) current = false
    announced = next
  })

  return {
    isCurrent: () => current && sameAuthSession(session, stored()),
    release: () => {
      current = false
      stopWatchingStore()
      stopWatchingAuth()
    },
  }
}
