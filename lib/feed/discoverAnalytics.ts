import { useEffect, useEffectEvent } from 'react'

import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { useGuestMode } from '@/lib/core/session/session'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import type { DiscoverResults } from '@/lib/feed/discoverQueries'
import { guideScope, markGuide, onceThisSession } from '@/lib/feed/discoveryGuide'

/** Reports searches and category filters to analytics, and category filters also to the guide. */
export function useDiscoverAnalytics(
  { searchTerm, mode, sort, cat, pendingCategory, filterSeq, filterSource }: DiscoverControls,
  { postsQ }: DiscoverResults,
) {
  const scope = guideScope(useGuestMode())

  const reportSearch = useEffectEvent(() =>
    track(AnalyticsEvents.searchPerformed, { query: searchTerm, mode, sort }),
  )
  useEffect(() => {
    if (searchTerm) reportSearch()
  }, [searchTerm])

  const showsPosts = mode === 'posts' || mode === 'both'
  const isCategoryShown = !!cat && showsPosts && !pendingCategory && postsQ.isSuccess
  const isEmpty = isCategoryShown && postsQ.data.pages.every((page) => !page.tiles.length)
  useEffect(() => {
    if (!isCategoryShown) return
    markGuide('completedCategory', scope)
    if (onceThisSession(`category_filter_displayed:${filterSeq}`)) {
      track(AnalyticsEvents.categoryFilterDisplayed, { source: filterSource, is_empty: isEmpty })
    }
  }, [isCategoryShown, isEmpty, filterSeq, filterSource, scope])
}
