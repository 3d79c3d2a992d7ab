import { useGuestMode } from '@/lib/core/session'
import { useMemberFeed } from '@/lib/feed/feedPaging'
import { useGuestFeed } from '@/lib/feed/guestFeed'
import { useNewsPosts } from '@/lib/feed/newsFeed'
import { homeFeedPosts } from '@/lib/feed/newsInterleaving'
import { cutToFirstPage } from '@/lib/core/lists/pagedList'
import type { FeedSort, FeedTab, SeedHolder } from '@/lib/feed/feedOrder'

/** The home feed of whoever reads it: its source of pages, and the list to show. */
export function useHomeFeed(tab: FeedTab, sort: FeedSort, seed: SeedHolder) {
  const { isGuestReader } = useGuestMode()
  const memberFeed = useMemberFeed(tab, sort, seed)
  const guestFeed = useGuestFeed(isGuestReader, sort, seed)
  const { query: source, queryKey } = isGuestReader ? guestFeed : memberFeed

  const pages = source.data?.pages ?? []
  const news = useNewsPosts(tab, pages.length)
  const posts = homeFeedPosts({ tab, pages, news, hasNextPage: source.hasNextPage })

  /** Reads the first page again and forgets the others. */
  const refresh = () => {
    cutToFirstPage(queryKey)
    return source.refetch()
  }
  return { posts, source, refresh }
}
