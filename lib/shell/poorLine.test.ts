/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { AppState } from 'react-native'

import { START_TIMEOUT, startBackend, type TestBackend } from '@/dev/testing/backend'
import { reconnect, signIn, supabase } from '@/dev/testing/phone'
import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session/session'
import { newMember, visitor, type Member } from '@/supabase/tests/members'

import { dueSignInStep } from '@/lib/shell/gating'
import { useProfileRefresh } from '@/lib/shell/profileRefresh'
import { startSessionBootstrap } from '@/lib/shell/sessionBootstrap'

jest.mock('@/lib/core/backend/supabase', () => jest.requireActual('@/dev/testing/phone'))
jest.mock('expo-image', () => ({ Image: {} }))
jest.mock('expo-notifications', () => ({}))

let backend: TestBackend
let member: Member
beforeAll(async () => {
  backend = await startBackend()
  member = await newMember(backend)
}, START_TIMEOUT)
afterAll(async () => {
  queryClient.clear()
  await backend.close()
})

/** Ends the profile's response after its headers, which some phones take for an empty one. */
function breakOff(): Promise<void> {
  const { fetch: connected } = globalThis
  return new Promise((broken) => {
    globalThis.fetch = async (input, init) => {
      const reply = await connected(input, init)
      if (!String(input).includes('/rpc/get_my_profile')) return reply
      broken()
      return new Response('', reply)
    }
  })
}

const signedOut = () =>
  useSessionStore.setState({ session: null, profile: null, loading: true, bootError: false })

const WAYS = {
  async 'the start of the app'() {
    signIn(member)
    signedOut()
    return startSessionBootstrap(() => {}).stop
  },
  async 'a sign-in'() {
    const { data } = await member.client.auth.getSession()
    signIn({ ...member, client: visitor(backend) })
    signedOut()
    const { stop } = startSessionBootstrap(() => {})
    await waitFor(() => expect(useSessionStore.getState().loading).toBe(false))
    await supabase.auth.setSession(data.session!)
    return stop
  },
  async 'a return to the app'() {
    signIn(member)
    const listen = jest.spyOn(AppState, 'addEventListener')
    const { unmount } = renderHook(useProfileRefresh)
    await act(async () => listen.mock.lastCall![1]('active'))
    return unmount
  },
}

test.each(Object.entries(WAYS))(
  'a connection that breaks at %s sends no member to onboarding',
  async (_name, goThrough) => {
    jest.spyOn(console, 'warn').mockImplementation()
    const steps = new Set<string | undefined>()
    const unsubscribe = useSessionStore.subscribe((state) => {
      if (state.session && !state.loading) steps.add(dueSignInStep(state))
    })
    const broken = breakOff()
    const stop = await goThrough()
    await broken
    // Time for a wrong step to show.
    await act(() => new Promise((resolve) => setTimeout(resolve, 1500)))
    reconnect()
    unsubscribe()
    stop()
    expect([...steps].filter(Boolean)).toEqual([])
  },
)
