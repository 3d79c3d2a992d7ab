import type { ViewToken } from '@shopify/flash-list'
import { Image } from 'expo-image'
import { useRef, useState } from 'react'

import { publicUrl } from '@/lib/core/images/imageAddresses'
import { useLatestRef } from '@/lib/core/latestRef'
import { refreshFromTop, refreshNearTop } from '@/lib/core/lists/pagedList'
import { useGuestMode } from '@/lib/core/session/session'
import { newSeed, OPENING_SEED, type FeedSort, type FeedTab } from '@/lib/feed/feedOrder'
import { useMemberFeed } from '@/lib/feed/feedPaging'
import { useGuestFeed } from '@/lib/feed/guestFeed'
import { homeFeedPosts } from '@/lib/feed/news'
import { useNewsPosts } from '@/lib/feed/newsFeed'
import type { PostRecord } from '@/lib/post/postRecords'

export type LatestSort = Exclude<FeedSort, 'random'>
export type FeedTabName = FeedTab | 'latest'

/** Which posts the home feed shows. The latest tab is the explore tab, sorted by time. */
export function useFeedView() {
  const { isGuestReader } = useGuestMode()
  // `prefetchOpeningFeed` loads this tab while the app starts.
  const [tab, setTab] = useState<FeedTab>('explore')
  const [sort, setSort] = useState<FeedSort>('random')
  const [latestSort, setLatestSort] = useState<LatestSort>('newest')
  const seedRef = useRef(OPENING_SEED)

  // Guests follow nobody.
  if (isGuestReader && tab === 'following') setTab('explore')

  const explore = (nextSort: FeedSort) => {
    setTab('explore')
    setSort(nextSort)
  }
  return {
    tab,
    sort,
    latestSort,
    seedRef,
    selected: (tab === 'explore' && sort !== 'random' ? 'latest' : tab) as FeedTabName,
    showExplore: () => explore('random'),
    showFollowing: () => setTab('following'),
    showLatest: (by: LatestSort = latestSort) => {
      setLatestSort(by)
      explore(by)
    },
  }
}

export type FeedView = ReturnType<typeof useFeedView>

interface HomeFeedView {
  tab: FeedTab
  sort: FeedSort
  /** The seed of the random order. It is read again for every page. */
  seedRef: { current: string }
}

/** A constant: a new array for each render would rebuild the whole list every time. */
const NO_PAGES: PostRecord[][] = []

/** The home feed of a member or a guest: the query for its pages, and the list to show. */
export function useHomeFeed({ tab, sort, seedRef }: HomeFeedView) {
  const { isGuestReader } = useGuestMode()
  const memberFeed = useMemberFeed(tab, sort, seedRef)
  const guestFeed = useGuestFeed(isGuestReader, sort, seedRef)
  const { query: source, queryKey } = isGuestReader ? guestFeed : memberFeed

  const pages = source.data?.pages ?? NO_PAGES
  const { news, refreshNews } = useNewsPosts(tab, pages.length)
  const posts = homeFeedPosts({ tab, pages, news, hasNextPage: source.hasNextPage })

  /** Reloads the list from the top, a random one with a new seed. Keeps the old list until then. */
  const refresh = async () => {
    const shown = seedRef.current
    if (tab === 'explore' && sort === 'random') seedRef.current = newSeed()
    refreshNews()
    if (!(await refreshFromTop(queryKey))) seedRef.current = shown
  }
  /** Shows the newest posts to a reader who comes back to the app, but only near the top of the list. */
  const refreshOnReturn = async (isNearTop: () => boolean) => {
    const isShown = await refreshNearTop(queryKey, isNearTop)
    if (isShown) refreshNews()
    return isShown
  }
  return { posts, source, refresh, refreshOnReturn }
}

const CARDS_AHEAD = 4
const MAX_DOWNLOADS = 8
/** Decoded at this size, a picture takes next to no memory. The card decodes it again. */
const TINY = { maxWidth: 64, maxHeight: 64 }

/** The pictures that have been downloaded ahead of their cards, or are just being downloaded. */
const ahead = new Set<string>()
let downloads = 0

/**
 * Downloads a picture to the disk cache. Not with `Image.prefetch`, which also decodes it at full
 * size.
 */
async function downloadAhead(url: string): Promise<void> {
  if (ahead.has(url) || downloads === MAX_DOWNLOADS) return
  ahead.add(url)
  downloads++
  try {
    const picture = await Image.loadAsync(url, TINY)
    picture.release()
  } catch {
    ahead.delete(url)
  }
  downloads--
}

/**
 * Returns a function that downloads what the reader may look at next: the second pictures of the
 * cards in view, and the first pictures of the cards below.
 */
export function usePrefetchPictures(posts: readonly PostRecord[]) {
  const listed = useLatestRef(posts)
  return (inView: readonly ViewToken<PostRecord>[]) => {
    const next = (inView.at(-1)?.index ?? -1) + 1
    const following = listed.current.slice(next, next + CARDS_AHEAD)
    const pictures = [
      ...inView.flatMap(({ item }) => item?.post_images[1] ?? []),
      ...following.flatMap(({ post_images: [first] }) => first ?? []),
    ].map(({ storage_path }) => publicUrl('post-images', storage_path))
    for (const url of pictures) void downloadAhead(url)
  }
}
