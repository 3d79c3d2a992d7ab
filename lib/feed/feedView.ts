import { useRef, useState } from 'react'

import { useGuestMode } from '@/lib/core/session'
import { newSeed, OPENING_SEED, type FeedSort, type FeedTab } from '@/lib/feed/feedOrder'

export type LatestSort = Exclude<FeedSort, 'random'>
export type FeedTabName = FeedTab | 'latest'

/** Which posts the home feed shows. The latest tab is the explore tab in an order of time. */
export function useFeedView() {
  const { isGuestReader } = useGuestMode()
  const [tab, setTab] = useState<FeedTab>('explore')
  const [sort, setSort] = useState<FeedSort>('random')
  const [latestSort, setLatestSort] = useState<LatestSort>('newest')
  const seed = useRef(OPENING_SEED)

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
    seed,
    selected: (tab === 'explore' && sort !== 'random' ? 'latest' : tab) as FeedTabName,
    showExplore: () => explore('random'),
    showFollowing: () => setTab('following'),
    showLatest: (by: LatestSort = latestSort) => {
      setLatestSort(by)
      explore(by)
    },
    /** The random order starts over with a refresh; the others stay as they are. */
    reshuffle: () => {
      if (tab === 'explore' && sort === 'random') seed.current = newSeed()
    },
  }
}
