import type { PostTile } from '@/lib/feed/discoverTiles'
import { gridTiles, interleaveBotTiles, shouldInterleaveBotTiles } from '@/lib/feed/newsTiles'

const tiles = (count: number, prefix: string) =>
  Array.from({ length: count }, (_, index) => ({ id: `${prefix}${index + 1}` }) as PostTile)

test.each([
  [16, 1, 'p8 n1 p9'],
  [16, 2, 'p16 n2'],
  [8, 1, 'p8 n1'],
])('%i posts with %i news tiles hold "%s"', (posts, news, part) => {
  const merged = interleaveBotTiles(tiles(posts, 'p'), tiles(news, 'n'), 8)
  expect(merged).toHaveLength(posts + news)
  expect(merged.map(({ id }) => id).join(' ')).toContain(part)
})

test('a grid of fewer posts has no news', () => {
  expect(interleaveBotTiles(tiles(7, 'p'), tiles(3, 'n'), 8)).toEqual(tiles(7, 'p'))
})

test('a post that two pages hold has one cell, and does not count towards the news', () => {
  const posts = tiles(9, 'p')
  const pages = [{ tiles: posts.slice(0, 5) }, { tiles: posts.slice(4) }]
  expect(
    gridTiles(pages, tiles(1, 'n'))
      .map(({ id }) => id)
      .join(' '),
  ).toBe('p1 p2 p3 p4 p5 p6 p7 p8 n1 p9')
})

test('only the newest posts without any filter have news', () => {
  const plain = { wantPosts: true, sort: 'new', searchTerm: '', cat: null, scale: null } as const
  expect(shouldInterleaveBotTiles(plain)).toBe(true)
  for (const change of [
    { wantPosts: false },
    { sort: 'hot' as const },
    { searchTerm: 'x' },
    { cat: 'figma' },
    { scale: '1/12' },
  ]) {
    expect(shouldInterleaveBotTiles({ ...plain, ...change })).toBe(false)
  }
})
