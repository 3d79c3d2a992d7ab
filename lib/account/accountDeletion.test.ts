/**
 * @jest-environment <rootDir>/dev/testing/backendEnvironment.js
 */
import AsyncStorage from '@react-native-async-storage/async-storage'
import type { Session } from '@supabase/supabase-js'

import { START_TIMEOUT, startBackend, type Client, type TestBackend } from '@/dev/testing/backend'
import { deleteAccount } from '@/lib/account/accountDeletion'
import { draftKey } from '@/lib/core/forms/drafts'
import { onPushRegistrationLost } from '@/lib/core/session/push'
import { useSessionStore } from '@/lib/core/session/session'
import { freeze, newMember, type Member } from '@/supabase/tests/members'

type PictureBucket = 'collection-images' | 'listing-images'

let mockClient: Client
jest.mock('@/lib/core/backend/supabase', () => ({
  get supabase() {
    return mockClient
  },
}))
jest.mock('expo-notifications', () => ({}))
jest.mock('@/lib/core/session/authOperation', () => ({ pinnedClient: () => mockClient }))

let backend: TestBackend
const { fetch: connected } = globalThis
beforeAll(async () => {
  backend = await startBackend()
}, START_TIMEOUT)
afterAll(() => backend.close())
afterEach(() => {
  globalThis.fetch = connected
})

/** A member with stored pictures. `leave` deletes the account from this phone. */
async function leavingMember(pictures = 1, place: PictureBucket = 'collection-images') {
  const member: Member = await newMember(backend)
  mockClient = member.client
  const { data } = await mockClient.auth.getSession()
  const session = data.session as Session
  useSessionStore.setState({ session, loading: false })
  const bucket = mockClient.storage.from(place)
  const picture = new Blob(['a picture'], { type: 'image/jpeg' })
  for (let i = 0; i < pictures; i++) {
    const options = { contentType: 'image/jpeg' }
    const { error } = await bucket.upload(`${member.id}/${i}.jpg`, picture, options)
    if (error) throw error
  }
  const isCurrent = () => useSessionStore.getState().session === session
  const operation = {
    userId: member.id,
    client: mockClient,
    isCurrent,
    assertCurrent: () => {
      if (!isCurrent()) throw new Error('Auth operation expired')
    },
  }
  return { member, leave: () => deleteAccount(operation, session, () => {}) }
}

async function whatIsLeft({ id }: Member, place: PictureBucket = 'collection-images') {
  const operator = backend.operator()
  const { data: profiles } = await operator.from('profiles').select('id').eq('id', id)
  const { data: files } = await operator.storage.from(place).list(id)
  return { account: profiles?.length === 1, pictures: files?.length }
}

test('all data of the member is deleted, but not the drafts of another member', async () => {
  const { member, leave } = await leavingMember(120)
  const foreign = draftKey('post', 'somebody-else')
  const keys = [draftKey('post', member.id), draftKey('listing:1', member.id), foreign]
  await AsyncStorage.multiSet(keys.map((key) => [key, '{}']))
  expect(await leave()).toBe('signedOut')
  expect(await whatIsLeft(member)).toEqual({ account: false, pictures: 0 })
  expect(await AsyncStorage.getAllKeys()).toEqual([foreign])
  expect((await mockClient.auth.getSession()).data.session).toBeNull()
})

test('no picture stays behind when the connection fails for a moment', async () => {
  const { member, leave } = await leavingMember(1, 'listing-images')
  globalThis.fetch = async (input, init) => {
    if (!String(input).includes('/object/list/listing-images')) return connected(input, init)
    globalThis.fetch = connected
    throw new TypeError('Network request failed')
  }
  expect(await leave()).toBe('signedOut')
  expect(await whatIsLeft(member, 'listing-images')).toEqual({ account: false, pictures: 0 })
})

test('an account that could not be deleted keeps its drafts', async () => {
  const { member, leave } = await leavingMember()
  const draft = draftKey('post', member.id)
  await AsyncStorage.setItem(draft, '{}')
  globalThis.fetch = async (input, init) => {
    if (String(input).endsWith('/rpc/delete_account')) throw new TypeError('Network request failed')
    return connected(input, init)
  }
  expect(await leave()).toBe('unanswered')
  expect((await whatIsLeft(member)).account).toBe(true)
  expect(await AsyncStorage.getItem(draft)).toBe('{}')
})

test('nothing is deleted while the member may not trade', async () => {
  const { member, leave } = await leavingMember()
  await freeze(backend, member)
  expect(await leave()).toBe('frozen')
  expect(await whatIsLeft(member)).toEqual({ account: true, pictures: 1 })
})

test('a change of the session stops the deletion and restores the push registration', async () => {
  const { member, leave } = await leavingMember()
  const registerAgain = jest.fn()
  const stop = onPushRegistrationLost(registerAgain)
  globalThis.fetch = async (input, init) => {
    if (String(input).includes('/object/list/')) useSessionStore.setState({ session: null })
    return connected(input, init)
  }
  await expect(leave()).rejects.toThrow('Auth operation expired')
  stop()
  expect(registerAgain).toHaveBeenCalledTimes(1)
  expect(await whatIsLeft(member)).toEqual({ account: true, pictures: 1 })
})

test('if the response was lost, the next attempt finds the account gone and finishes', async () => {
  const { member, leave } = await leavingMember()
  globalThis.fetch = async (input, init) => {
    const reply = await connected(input, init)
    if (String(input).endsWith('/rpc/delete_account')) throw new TypeError('Network request failed')
    return reply
  }
  expect(await leave()).toBe('unanswered')
  expect((await whatIsLeft(member)).account).toBe(false)
  globalThis.fetch = connected
  expect(await leave()).toBe('signedOut')
})
