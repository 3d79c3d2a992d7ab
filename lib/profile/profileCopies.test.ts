import { QueryClient, QueryObserver } from '@tanstack/react-query'

import {
  isProfileCacheKey,
  patchProfileReferences,
  syncProfileCaches,
  type ProfilePatch,
} from '@/lib/profile/profileCopies'

const mika: ProfilePatch = {
  id: 'm',
  username: 'mika',
  avatar_url: 'm/new.jpg',
  display_name: 'Mika',
  bio: null,
  city: null,
  main_categories: ['other'],
}
const old = { username: 'mika', avatar_url: null, display_name: 'Old' }
const renewed = { username: 'mika', avatar_url: 'm/new.jpg', display_name: 'Mika' }

test.each([
  [['feed', 'following', 'me'], true],
  [['public-web', 'comments', 'p'], true],
  [['public-web', 'profile-pinned', 'm'], false],
  [['public-web'], false],
  [['listing-group-siblings-all', 'x'], false],
  [[{ feed: 1 }], false],
])('%j may hold members: %s', (key, expected) => expect(isProfileCacheKey(key)).toBe(expected))

test('changes the copies of one member, and keeps everything else the same object', () => {
  const others = { id: 'q', profiles: { username: 'vincent', avatar_url: null } }
  const pages = [[{ id: 'p', profiles: old, seenAt: new Date(0) }, others], [others]]
  const patched = patchProfileReferences(pages, mika)
  expect(patched[0]![0]!.profiles).toEqual(renewed)
  expect(patched[0]![1]).toBe(others)
  expect(patched[1]).toBe(pages[1])
  expect(pages[0]![0]!.profiles).toBe(old)
})

test.each([
  ['another member with the same user name', { id: 'v', ...old }],
  ['a record without an avatar field', { id: 'm', display_name: 'Old' }],
  ['a record whose avatar is a number', { id: 'm', avatar_url: 3, display_name: 'Old' }],
])('leaves %s alone', (_, record) => expect(patchProfileReferences(record, mika)).toBe(record))

describe('with a cache', () => {
  const cache = new QueryClient({ defaultOptions: { queries: { gcTime: Infinity } } })
  afterEach(() => cache.clear())

  test('shows a change at once in the listed queries only, without a refetch', async () => {
    cache.setQueryData(['feed', 'me'], [{ profiles: old }])
    cache.setQueryData(['market'], [{ profiles: old }])
    await syncProfileCaches(cache, mika, () => true)
    expect(cache.getQueryData(['feed', 'me'])).toEqual([{ profiles: renewed }])
    expect(cache.getQueryState(['feed', 'me'])).toMatchObject({
      isInvalidated: true,
      fetchStatus: 'idle',
    })
    expect(cache.getQueryData(['market'])).toEqual([{ profiles: old }])
  })

  test('restarts a first read that is running, and drops its old response', async () => {
    const answers: ((profile: object) => void)[] = []
    const observer = new QueryObserver<object>(cache, {
      queryKey: ['user-profile', 'm'],
      queryFn: () => new Promise((answer) => void answers.push(answer)),
    })
    const stop = observer.subscribe(() => {})
    await syncProfileCaches(cache, mika, () => true)
    answers[0]!(old)
    answers[1]!(renewed)
    await new Promise(setImmediate)
    expect(observer.getCurrentResult().data).toEqual(renewed)
    stop()
  })

  test('changes nothing if the member has signed out meanwhile', async () => {
    cache.setQueryData(['feed', 'me'], [{ profiles: old }])
    await syncProfileCaches(cache, mika, () => false)
    expect(cache.getQueryData(['feed', 'me'])).toEqual([{ profiles: old }])
  })
})
