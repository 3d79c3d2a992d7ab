import {
  buildBadgeShareCardLayout,
  estimateTextWidth,
  publicDisplayName,
  wrapText,
} from '@/lib/profile/badgeCard'

test.each([
  ['ABC', 21.6],
  ['雲櫃', 20],
  ['il', 6.8],
  ['a b', 15.2],
])('%j is about %s wide', (text, width) => expect(estimateTextWidth(text, 10)).toBeCloseTo(width))

const wrap = (text: string, maxLines = 2) =>
  wrapText(text, { maxWidth: 600, fontSize: 40, maxLines })

test.each([
  ['an empty text', ' \n ', []],
  ['a text that just fits', '櫃'.repeat(30), ['櫃'.repeat(15), '櫃'.repeat(15)]],
  ['a text that is too long', '櫃'.repeat(31), ['櫃'.repeat(15), `${'櫃'.repeat(14)}…`]],
  [
    'between words',
    'A quiet corner  for the first figures',
    ['A quiet corner for the first', 'figures'],
  ],
  ['a word wider than a line', `To ${'m'.repeat(30)}`, ['To', 'm'.repeat(24) + '…']],
])('wraps %s', (_, text, lines) => expect(wrap(text)).toEqual(lines))

test('gives no lines when none are allowed', () => expect(wrap('櫃', 0)).toEqual([]))

test('a name of two lines moves the description down', () => {
  const content = { brand: 'b', heading: 'h', description: 'd', owner: 'o', url: 'u' }
  const descriptionY = (badgeName: string) =>
    buildBadgeShareCardLayout({ ...content, badgeName })[3]!.lines[0]!.y
  expect([descriptionY('櫃'), descriptionY('櫃'.repeat(16))]).toEqual([468, 518])
})

test('the owner is shown with the first name that is not blank', () => {
  expect(publicDisplayName({ display_name: ' ', username: 'mika' }, 'Collector')).toBe('mika')
  expect(publicDisplayName(null, 'Collector')).toBe('Collector')
})
