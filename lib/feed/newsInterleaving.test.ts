import { NEWS_BOT_UID } from '@/lib/feed/newsAccount'
import {
  homeFeedPosts,
  interleaveBotPosts,
  interleaveFollowingPosts,
  newsCount,
} from '@/lib/feed/newsInterleaving'

/** Posts named by their author's letter and their place: "AAB" gives A1, A2, B3. */
const by = (authors: string, from = 1) =>
  [...authors].map((author, index) => ({ id: `${author}${from + index}`, author_id: author }))
const news = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `n${index + 1}`, author_id: NEWS_BOT_UID }))
const ids = (posts: readonly { id: string }[]) => posts.map((post) => post.id).join(' ')

test('a news post follows every seventh post, the rest on request', () => {
  const posts = by('ABCDEFGHIJKLMN')
  const merged = 'A1 B2 C3 D4 E5 F6 G7 n1 H8 I9 J10 K11 L12 M13 N14 n2'
  expect(ids(interleaveBotPosts(posts, news(3), 7))).toBe(merged)
  expect(ids(interleaveBotPosts(posts, news(3), 7, true))).toBe(`${merged} n3`)
  expect(ids(interleaveBotPosts(posts, news(1), 7, true))).toBe(merged.replace(' n2', ''))
})

test('news posts among the others are taken out, with or without new ones', () => {
  const posts = [...news(1), ...by('AB')]
  expect(ids(interleaveBotPosts(posts, []))).toBe('A1 B2')
  expect(ids(interleaveBotPosts(posts, news(2), 2))).toBe('A1 B2 n1')
})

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
  firstPages.forEach((pages, index) => {
    expect(newsCount(tab, pages)).toBe((index + 1) * 10)
    if (index) expect(newsCount(tab, pages - 1)).toBe(index * 10)
  })
  expect(newsCount(tab, 0)).toBe(10)
  expect(newsCount(tab, 500)).toBe(100)
})

test('the home feed shows a post once, however many pages hold it', () => {
  const pages = [by('ABC'), by('CDE', 3)]
  expect(ids(homeFeedPosts({ tab: 'explore', pages, news: [], hasNextPage: true }))).toBe(
    'A1 B2 C3 D4 E5',
  )
})

test('the end of the following tab brings the remaining news to those who follow it', () => {
  const feed = { tab: 'following', pages: [by('ABC')], news: news(2) } as const
  expect(ids(homeFeedPosts({ ...feed, hasNextPage: false }))).toBe('A1 B2 C3 n1 n2')
  expect(ids(homeFeedPosts({ ...feed, hasNextPage: true }))).toBe('A1 B2 C3')
  expect(ids(homeFeedPosts({ ...feed, news: undefined, hasNextPage: false }))).toBe('A1 B2 C3')
})
