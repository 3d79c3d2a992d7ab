/*
 * Tests the paging of the guest feed against a mocked reader of public posts. The tests set what a
 * read returns, then check the resulting posts and how many reads they took.
 */
import { fetchPublicWebPosts } from '@/lib/core/backend/publicReads'

import { fetchGuestBotPosts, fetchGuestNormalPage } from '@/lib/feed/guestFeed'
import { NEWS_BOT_UID } from '@/lib/feed/news'

jest.mock('@/lib/core/backend/publicReads', () => ({ fetchPublicWebPosts: jest.fn() }))
const read = jest.mocked(fetchPublicWebPosts)
beforeEach(() => read.mockReset())

const news = { id: 'news', author_id: NEWS_BOT_UID }
const post = { id: 'post', author_id: 'somebody' }
const cursor = (offset: number) => ({ seed: 'kept', offset })

test('pages that contain only news are skipped, three at most', async () => {
  // Each read moves the offset on by 20, so a start at 20 reads at 20, 40 and 60. The empty page
  // still returns cursor 80, from which the list can go on.
  read.mockImplementation(async (_params, after) => ({
    items: [news],
    next_cursor: cursor(((after as { offset: number } | null)?.offset ?? 0) + 20),
  }))
  const page = await fetchGuestNormalPage({ sort: 'random', seed: 'new' }, cursor(20))
  expect(page).toEqual({ items: [], next_cursor: cursor(80) })
  // The seed in the cursor wins over 'new' from the parameters; another seed would change the
  // order between pages.
  expect(read.mock.calls.map(([params, after]) => [params?.seed, after])).toEqual([
    ['kept', cursor(20)],
    ['kept', cursor(40)],
    ['kept', cursor(60)],
  ])
})

test.each([
  ['a page with a post', { items: [news, post], next_cursor: cursor(20) }, [post]],
  ['the last page', { items: [news] }, []],
])('%s is read once', async (_name, page, items) => {
  read.mockResolvedValue(page)
  expect(await fetchGuestNormalPage({ sort: 'newest' })).toEqual({ ...page, items })
  expect(read).toHaveBeenCalledTimes(1)
})

test('news posts are read page by page until there are enough', async () => {
  // The first read gives 2 of 3 posts, the second makes 4, and the result is cut to 3.
  read.mockResolvedValue({ items: [news, news], next_cursor: cursor(2) })
  expect(await fetchGuestBotPosts(3)).toHaveLength(3)
  expect(read).toHaveBeenCalledTimes(2)
})
