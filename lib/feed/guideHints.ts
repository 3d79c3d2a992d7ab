import type { ViewToken } from '@shopify/flash-list'
import { useEffect, useRef, useState } from 'react'

import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { useLatestRef } from '@/lib/core/latestRef'
import { useGuestMode } from '@/lib/core/session/session'
import type { DiscoverControls } from '@/lib/feed/discoverControls'
import {
  decideHint,
  GUIDE_VERSION,
  guideScope,
  markGuide,
  markGuideShown,
  pickChipHintCandidate,
  sessionInfo,
  useDiscoveryGuide,
} from '@/lib/feed/discoveryGuide'
import type { PostRecord } from '@/lib/post/postRecords'

/** Picks the one card whose chips get the hint: the first with a category that comes into view. */
export function useChipHint(showChipHint: boolean) {
  const [heldPost, setHeldPost] = useState<string | null>(null)
  // A ref, since it changes while scrolling, which must not render the whole screen again.
  const candidate = useRef<string | null>(null)
  const isLooking = useLatestRef(showChipHint && !heldPost)
  useEffect(() => {
    if (showChipHint) setHeldPost((held) => held ?? candidate.current)
  }, [showChipHint])

  const hintPostId = showChipHint ? heldPost : null
  useEffect(() => {
    if (hintPostId && markGuideShown('chipHint')) {
      track(AnalyticsEvents.discoveryGuideShown, { surface: 'feed_chip', version: GUIDE_VERSION })
    }
  }, [hintPostId])

  return {
    hintPostId,
    onViewableItemsChanged: ({ viewableItems }: { viewableItems: ViewToken<PostRecord>[] }) => {
      // A list that just got shorter may still report rows that are gone.
      candidate.current = pickChipHintCandidate(viewableItems.filter(({ item }) => item))
      if (isLooking.current) setHeldPost(candidate.current)
    },
    onDismissCategoryHint: () => markGuide('chipHintDismissed'),
  }
}

/** The hint at the category picker, for those who have not found it yet. */
export function useExploreHint(discover: DiscoverControls) {
  const scope = guideScope(useGuestMode())
  const guide = useDiscoveryGuide(scope)
  const { mode, cat, pendingCategory, entry, open, pickerFromHomeCard } = discover
  const isUnfiltered =
    (mode === 'posts' || mode === 'both') && !cat && !pendingCategory && !entry.category
  return {
    isDue:
      isUnfiltered &&
      !open &&
      !pickerFromHomeCard &&
      decideHint('exploreHint', guide, scope, sessionInfo(scope, guide)),
    onShown: () => {
      if (!markGuideShown('exploreHint')) return
      track(AnalyticsEvents.discoveryGuideShown, { surface: 'discover', version: GUIDE_VERSION })
    },
    dismiss: () => markGuide('exploreHintDismissed'),
  }
}
