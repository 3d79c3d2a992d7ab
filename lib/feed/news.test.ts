/*
 * Tests how news is mixed into lists of posts and tiles, and how a random sample of it is read.
 * Most lists are compared as strings of ids, which show the order directly. `source` stands in for
 * the backend and records its calls.
 */
import type { PostTile } from '@/lib/feed/discoverGrid'
import {
  gridTiles,
  homeFeedPosts,
  interleaveBotPosts,
  interleaveBotTiles,
  interleaveFollowingPosts,
  loadRandomBotRows,
  NEWS_BOT_UID,
  newsCount,
  shouldInterleaveBotTiles,
} from '@/lib/feed/news'

/** Posts named by their author's letter and their place: "AAB" gives A1, A2, B3. */
const by = (authors: string, from = 1) =>
  [...authors].map((author, index) => ({ id: `${author}${from + index}`, author_id: author }))
/**
 * The author is what marks these as news: a post with any other `author_id` counts as an ordinary
 * one.
 */
const news = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `n${index + 1}`, author_id: NEWS_BOT_UID }))
const ids = (posts: readonly { id: string }[]) => posts.map((post) => post.id).join(' ')

test('a news post follows every seventh post; the rest is appended on request', () => {
  const posts = by('ABCDEFGHIJKLMN')
  const merged = 'A1 B2 C3 D4 E5 F6 G7 n1 H8 I9 J10 K11 L12 M13 N14 n2'
  // 14 posts have two full intervals of seven, so n3 finds no place unless the rest is appended.
  expect(ids(interleaveBotPosts(posts, news(3), 7))).toBe(merged)
  expect(ids(interleaveBotPosts(posts, news(3), 7, true))).toBe(`${merged} n3`)
  // The only news post is used up after G7. The second place stays empty, and nothing is left to
  // append.
  expect(ids(interleaveBotPosts(posts, news(1), 7, true))).toBe(merged.replace(' n2', ''))
})

test('news posts among the others are taken out, with or without new ones', () => {
  const posts = [...news(1), ...by('AB')]
  expect(ids(interleaveBotPosts(posts, []))).toBe('A1 B2')
  // This n1 is the newly inserted one. The n1 from the list is removed before the counting, or the
  // interval of 2 would end after A1.
  expect(ids(interleaveBotPosts(posts, news(2), 2))).toBe('A1 B2 n1')
})

// The author with the most posts left goes next, but not the previous one; in a tie, the one who
// appears first in the page. The previous author carries over to the next page: after A1 B3 A2,
// the page "AC" starts with C2.
test.each([
  [['AAAB'], 'A1 B4 A2 A3'],
  [['AAB', 'AC'], 'A1 B3 A2 C2 A1'],
  [['ABBCC', ''], 'B2 C4 A1 B3 C5'],
  [['AA', 'AB'], 'A1 A2 B2 A1'],
])('the authors of %j take turns within a page', (pages, expected) => {
  expect(ids(interleaveFollowingPosts(pages.map((page) => by(page))))).toBe(expected)
})

test.each([
  ['explore', [1, 6, 13, 20, 27, 34, 41, 48, 55, 62]],
  ['following', [1, 4, 9, 14, 19, 24, 29, 34, 39, 44]],
] as const)('the news list of the %s tab grows in tens ahead of the pages', (tab, firstPages) => {
  // Each number is the smallest page count that needs another ten: 6 explore pages take 20 news
  // posts, 5 still take 10.
  firstPages.forEach((pages, index) => {
    expect(newsCount(tab, pages)).toBe((index + 1) * 10)
    if (index) expect(newsCount(tab, pages - 1)).toBe(index * 10)
  })
  // No loaded page counts as one, so the news can be requested along with the first page.
  expect(newsCount(tab, 0)).toBe(10)
  // The count is capped, however far somebody scrolls.
  expect(newsCount(tab, 500)).toBe(100)
})

test('the home feed shows a post once, however many pages hold it', () => {
  // C3 is on both pages: the second starts its numbering at 3.
  const pages = [by('ABC'), by('CDE', 3)]
  expect(ids(homeFeedPosts({ tab: 'explore', pages, news: [], hasNextPage: true }))).toBe(
    'A1 B2 C3 D4 E5',
  )
})

test('the following tab ends with the remaining news, for followers of the news account', () => {
  const feed = { tab: 'following', pages: [by('ABC')], news: news(2) } as const
  // Three posts don't fill an interval of 5, so both news posts come from the appended rest. With
  // more pages to come, they are held back, or later posts would land below them.
  expect(ids(homeFeedPosts({ ...feed, hasNextPage: false }))).toBe('A1 B2 C3 n1 n2')
  expect(ids(homeFeedPosts({ ...feed, hasNextPage: true }))).toBe('A1 B2 C3')
  expect(ids(homeFeedPosts({ ...feed, news: undefined, hasNextPage: false }))).toBe('A1 B2 C3')
  expect(ids(homeFeedPosts({ ...feed, pages: [[]], hasNextPage: false }))).toBe('n1 n2')
  // While the first page loads.
  expect(homeFeedPosts({ ...feed, pages: [], hasNextPage: false })).toEqual([])
})

const tiles = (count: number, prefix: string) =>
  Array.from({ length: count }, (_, index) => ({ id: `${prefix}${index + 1}` }) as PostTile)

test.each([
  [16, 1, 'p8 n1 p9'],
  [16, 2, 'p16 n2'],
  [8, 1, 'p8 n1'],
])('%i posts with %i news tiles hold "%s"', (posts, news, part) => {
  // A news tile also follows the last post if that completes an interval, as p8 does in a grid of
  // 8.
  const merged = interleaveBotTiles(tiles(posts, 'p'), tiles(news, 'n'), 8)
  expect(merged).toHaveLength(posts + news)
  expect(merged.map(({ id }) => id).join(' ')).toContain(part)
})

test('a grid of fewer than eight posts has no news', () => {
  expect(interleaveBotTiles(tiles(7, 'p'), tiles(3, 'n'), 8)).toEqual(tiles(7, 'p'))
})

test('a post on two pages has one cell, and counts once towards the next news tile', () => {
  const posts = tiles(9, 'p')
  // Both slices hold p5. If it counted twice, n1 would already follow p7.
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

/** A source of `count` candidates. Those in `gone` are deleted before their rows are read. */
function source(count: number, gone: string[] = []) {
  // Padding makes the ids sort as text in the order of their numbers, which the comparison with
  // `afterId` relies on.
  const all = Array.from({ length: count }, (_, index) => ({ id: String(index).padStart(4, '0') }))
  return {
    fetchCandidatePage: jest.fn(async (afterId?: string) =>
      all.filter(({ id }) => !afterId || id > afterId).slice(0, 500),
    ),
    fetchRows: jest.fn(async (ids: string[]) =>
      all.filter(({ id }) => ids.includes(id) && !gone.includes(id)),
    ),
  }
}

// A full page of 500 may have a successor, so exactly 500 ids take a second, empty read; 1100 take
// pages of 500, 500 and 100. At most 30 rows are requested, and without ids there is no request
// for rows.
test.each([
  [0, 1, 0],
  [12, 1, 12],
  [500, 2, 30],
  [1100, 3, 30],
])('with %i news posts, it reads %i pages of ids and %i posts', async (count, pages, rows) => {
  const news = source(count)
  const sample = await loadRandomBotRows(news)
  expect(news.fetchCandidatePage).toHaveBeenCalledTimes(pages)
  expect(news.fetchRows).toHaveBeenCalledTimes(rows ? 1 : 0)
  expect(new Set(sample.map(({ id }) => id)).size).toBe(rows)
})

test('the rows are in the shuffled order, without those that were deleted', async () => {
  // Always picking index 0 turns 0 1 2 3 into 3 1 2 0, then 2 1 3 0, then 1 2 3 0. Without the
  // deleted 3, this leaves 1, 2 and 0.
  const random = () => 0
  const sample = await loadRandomBotRows({ ...source(4, ['0003']), random })
  expect(sample.map(({ id }) => id)).toEqual(['0001', '0002', '0000'])
})
