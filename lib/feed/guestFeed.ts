import { useInfiniteQuery } from '@tanstack/react-query'

import {
  fetchPublicWebPosts,
  type PublicCursor,
  type PublicPageRecord,
  type PublicPostOptions,
} from '@/lib/core/backend/publicReads'
import { FEED_OPTIONS } from '@/lib/core/lists/pagedList'
import { newSeed, type FeedSort, type SeedHolder } from '@/lib/feed/feedOrder'
import { NEWS_BOT_UID, withoutNewsBot } from '@/lib/feed/news'
import type { PostRecord } from '@/lib/post/postRecords'

/** The most requests for one page, in case the first ones return only news. */
const PAGE_TRIES = 3

/** The query key for the feed in one order, or in all orders. */
export const guestFeedKey = (...sort: [] | [FeedSort]) => ['guest-feed', ...sort]

/** Returns the seed in a cursor, which the following pages have to use as well. */
function seedOf(cursor: PublicCursor): string | undefined {
  const seed = typeof cursor === 'object' && cursor && 'seed' in cursor ? cursor.seed : undefined
  return typeof seed === 'string' ? seed : undefined
}

/** A page of public posts without the news account's. */
export async function fetchGuestNormalPage(
  params: PublicPostOptions,
  cursor: PublicCursor = null,
): Promise<PublicPageRecord<PostRecord>> {
  const seed = seedOf(cursor) ?? params.seed
  let after = cursor
  for (let tries = 1; ; tries++) {
    const page = await fetchPublicWebPosts<PostRecord>({ ...params, seed }, after)
    const items = withoutNewsBot(page.items)
    if (items.length || !page.next_cursor || tries === PAGE_TRIES) return { ...page, items }
    after = page.next_cursor
  }
}

/** The latest news posts, or random ones, as guests may read them. */
export async function fetchGuestBotPosts(count: number, random = false): Promise<PostRecord[]> {
  const params = random ? { sort: 'random', seed: newSeed() } : { sort: 'newest' }
  const posts: PostRecord[] = []
  let cursor: PublicCursor = null
  do {
    const page: PublicPageRecord<PostRecord> = await fetchPublicWebPosts(
      { ...params, author: NEWS_BOT_UID },
      cursor,
    )
    posts.push(...page.items)
    cursor = page.next_cursor
  } while (cursor && posts.length < count)
  return posts.slice(0, count)
}

/** The paged posts of a guest reader. The seed is for the first page; the cursors hand it on. */
export function useGuestFeed(enabled: boolean, sort: FeedSort, seed: SeedHolder) {
  const queryKey = guestFeedKey(sort)
  const query = useInfiniteQuery({
    ...FEED_OPTIONS,
    queryKey,
    queryFn: async ({ pageParam }) => {
      const page = await fetchGuestNormalPage({ sort, seed: seed.current }, pageParam)
      return { items: page.items, nextCursor: page.next_cursor ?? null }
    },
    initialPageParam: null as PublicCursor,
    getNextPageParam: (lastPage) => lastPage.nextCursor,
    select: ({ pages, pageParams }) => ({ pages: pages.map((page) => page.items), pageParams }),
    enabled,
  })
  return { query, queryKey }
}
