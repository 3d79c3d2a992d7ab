import {
  clearReturnTo,
  peekReturnTo,
  sanitizeReturnTo,
  setCancelableReturnTo,
  setReturnTo,
  takeReturnTo,
} from '@/lib/shell/returnPath'

beforeEach(clearReturnTo)

test.each([
  ['/post/abc?code=1&x=2#top', '/post/abc?x=2'],
  ['/x?%63ode=1&y', '/x?y'],
  ['/x?=1&&Access_Token=t&a=%20b', '/x?a=%20b'],
  ['/x?state=1', '/x'],
  ['/x#a?b=1', '/x'],
  ['/x?next=/sign-in?y', '/x?next=/sign-in?y'],
  ['/sign-inx', '/sign-inx'],
  ['/user/%E6%A8%A1', '/user/%E6%A8%A1'],
  ['/a%20b', '/a%20b'],
  [`/${'a'.repeat(511)}`, `/${'a'.repeat(511)}`],
  // Encoded four times, which is accepted, and five times, which is not.
  ['/%25252561', '/%25252561'],
  ['/%2525252561', null],
  [`/${'a'.repeat(512)}`, null],
  ['', null],
  ['post/abc', null],
  ['https://evil.example', null],
  ['//evil.example', null],
  ['/\\evil.example', null],
  ['/%2F%2Fhost', null],
  ['/%5Chost', null],
  ['/a b', null],
  ['/a\u3000b', null],
  ['/a%00', null],
  ['/a%', null],
  ['/%2e%2e/x', null],
  ['/a/%252e%252e/b', null],
  ['/', null],
  ['/?tab=1', null],
  ['/(tabs)/index', null],
  ['/%28tabs%29', null],
  ['/Sign-In/next', null],
  ['/%73ign-in', null],
  ['/(auth)/onboarding', null],
  [undefined, null],
])('the safe form of %s is %s', (path, safe) => {
  expect(sanitizeReturnTo(path)).toBe(safe)
})

test('a path can be taken once, within half an hour', () => {
  const minute = 60_000
  expect(setReturnTo('/messages', 0)).toBe(true)
  expect(setReturnTo('//evil.example')).toBe(false)
  expect(peekReturnTo(30 * minute)).toBe('/messages')
  expect(peekReturnTo(30 * minute + 1)).toBeNull()
  expect(peekReturnTo(-1)).toBeNull()
  expect(takeReturnTo(minute)).toBe('/messages')
  expect(takeReturnTo(minute)).toBeNull()
})

test('cancelling a path keeps a newer one', () => {
  const cancelFirst = setCancelableReturnTo('/post/1')
  const cancelSecond = setCancelableReturnTo('/post/1')
  cancelFirst()
  expect(peekReturnTo()).toBe('/post/1')
  setCancelableReturnTo('/')()
  expect(peekReturnTo()).toBe('/post/1')
  cancelSecond()
  expect(peekReturnTo()).toBeNull()
})
