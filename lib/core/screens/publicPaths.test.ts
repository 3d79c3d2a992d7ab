import { canUsePublicBrowse, isPublicReadPath } from '@/lib/core/screens/publicPaths'

const ID = '3F2504e0-4f89-11d3-9a0c-0305e82c3301'

test.each([
  '/',
  '/discover',
  '/browse/discover',
  '/contests',
  `/post/${ID}`,
  `/POST/${ID}`,
  `/browse/${ID}`,
  `/browse/user/${ID}`,
  `/contests/${ID}`,
  `/contests/${ID}/results`,
  `/contests/${ID}/entries`,
  '/market/browse',
  '/market/browse?tab=wanted',
  `/listings/${ID}`,
])('%s is open to everybody', (path) => expect(isPublicReadPath(path)).toBe(true))

test.each([
  '',
  '/Discover',
  '/discover/',
  '/discover?q=a',
  '/post/abc',
  `/post/${ID}/`,
  `/post/${ID}0`,
  `/post/${ID}?from=feed`,
  `/contests/${ID}/enter`,
  '/Market/browse',
  '/market/browse?a=1#b',
  '/market/new',
  `/auctions/${ID}`,
  `/x/post/${ID}`,
])('%s needs an account', (path) => expect(isPublicReadPath(path)).toBe(false))

test('a pending second factor closes the public pages', () => {
  expect(canUsePublicBrowse('android', '/discover', false)).toBe(true)
  expect(canUsePublicBrowse('android', '/discover', true)).toBe(false)
  expect(canUsePublicBrowse('windows', '/discover', false)).toBe(false)
})
