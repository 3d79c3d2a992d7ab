import type { ViewToken } from '@shopify/flash-list'
import { useEffect, useRef, useState } from 'react'

import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { useLatestRef } from '@/lib/core/latestRef'
import {
  GUIDE_VERSION,
  markGuide,
  markGuideShown,
  pickChipHintCandidate,
} from '@/lib/feed/discoveryGuide'
import type { PostRecord } from '@/lib/post/postRecords'

/** Picks the one card whose chips get the hint: the first with a category that comes into view. */
export function useChipHint(showChipHint: boolean) {
  const [heldPost, setHeldPost] = useState<string | null>(null)
  // Changes with every card that scrolls by, which must not draw the whole screen anew.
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
