import { avatarColor, firstGrapheme } from '@/lib/core/avatarLooks'

test.each([
  ['', '#1d4ed8'],
  [undefined, '#1d4ed8'],
  ['abc', '#15803d'],
  ['  abc ', '#15803d'],
  ['小明', '#b91c1c'],
])('the colour of %j is %s', (seed, color) => {
  expect(avatarColor(seed)).toBe(color)
})

test.each([
  ['\u3000 mika', 'M'],
  ['\u200be\u0301clair', 'E\u0301'],
  ['ßeta', 'ß'],
  ['🇹🇼 collector', '🇹🇼'],
  ['👨‍👩‍👧 home', '👨‍👩‍👧'],
  ['👍🏽up', '👍🏽'],
  ['が', 'が'],
  ['𠮷野', '𠮷'],
  ['\u200b\u2060', null],
  ['   ', null],
  [null, null],
])('%j starts with %j', (name, letter) => {
  expect(firstGrapheme(name)).toBe(letter)
})
