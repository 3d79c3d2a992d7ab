import { i18n } from '@/lib/core/texts/i18n'
import { browseCountdown, interleaveSponsored } from '@/lib/market/browse'

const tiles = (...ids: (string | number)[]) => ids.map((id) => ({ id: String(id) }))
const numbers = (count: number) => Array.from({ length: count }, (_, i) => i + 1)
const mix = (organic: number, sponsored: string[], every: number) =>
  interleaveSponsored(tiles(...numbers(organic)), tiles(...sponsored), every)
    .map(({ id }) => id)
    .join(' ')

test.each([
  [5, ['a', 'b', 'c'], 2, '1 2 a 3 4 b 5 c'],
  [0, ['a', 'b'], 8, 'a b'],
  [3, [], 1, '1 2 3'],
  [5, ['2', 'a'], 2, '1 3 2 4 5 a'],
])('%i tiles with the sponsored tiles %j, one after every %i', (organic, sponsored, every, mixed) =>
  expect(mix(organic, sponsored, every)).toBe(mixed),
)

test.each([
  [-1, 'Closed'],
  [59, '0h left'],
  [47 * 60, '1d left'],
])('%i minutes before the end, the countdown says "%s"', async (minutes, text) => {
  await i18n.changeLanguage('en')
  const now = Date.parse('2026-03-07T09:05:00Z')
  const end = new Date(now + minutes * 60_000).toISOString()
  expect(browseCountdown(end, now, 'Closed')).toBe(text)
})
