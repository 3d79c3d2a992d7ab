import { QueryClientProvider } from '@tanstack/react-query'
import type { ReactNode } from 'react'

import type { Client } from '@/dev/testing/backend'
import { TOS_VERSION } from '@/lib/core/addresses'
import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore, type SessionState } from '@/lib/core/session/session'
import type { Member } from '@/supabase/tests/members'

/**
 * The client of the member who signed in last. Backend tests use it in place of the app's client:
 *
 *     jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
 */
export let supabase: Client

export function signIn({ id, client }: Member) {
  supabase = client as Client
  useSessionStore.setState({
    loading: false,
    session: { user: { id } },
    profile: { id, main_categories: ['figma'], tos_version: TOS_VERSION },
  } as unknown as SessionState)
}

/** The `wrapper` of hooks and widgets that read the backend. */
export const QueryWrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
)

const { fetch: connected } = globalThis
const lost = () => new TypeError('Network request failed')

export const reconnect = () => {
  globalThis.fetch = connected
}

/**
 * Until `reconnect()`, requests to some URLs fail, also the test's own: before they arrive, or on
 * the way back.
 */
export function failRequests(...cuts: (readonly [address: string, at: 'request' | 'reply'])[]) {
  globalThis.fetch = async (input, init) => {
    const at = cuts.find(([address]) => String(input).includes(address))?.[1]
    if (at === 'request') throw lost()
    const reply = await connected(input, init)
    if (at) throw lost()
    return reply
  }
}

/** The next writes to a URL reach the backend, but their responses are lost. */
export function dropResponses(address: string, times = 1) {
  let lostSoFar = 0
  globalThis.fetch = async (input, init) => {
    const reply = await connected(input, init)
    const isRead = (init?.method ?? 'GET') === 'GET'
    if (isRead || !String(input).includes(address)) return reply
    if (++lostSoFar === times) reconnect()
    throw lost()
  }
}

/** Until `reconnect()`, writes arrive, but reads get no response. */
export function holdReads() {
  globalThis.fetch = (input, init) =>
    (init?.method ?? 'GET') === 'GET' ? new Promise(() => {}) : connected(input, init)
}

/** Holds back the response to the next request to a URL, and loses it once the result is called. */
export function holdResponse(address: string): () => void {
  let lose = () => {}
  const isLost = new Promise<void>((done) => (lose = done))
  globalThis.fetch = async (input, init) => {
    if (!String(input).includes(address)) return connected(input, init)
    reconnect()
    await connected(input, init)
    await isLost
    throw lost()
  }
  return lose
}
