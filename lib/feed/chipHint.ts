import type { ViewToken } from '@shopify/flash-list'
import { useEffect, useState } from 'react'

import { AnalyticsEvents, track } from '@/lib/core/analytics'
import {
  GUIDE_VERSION,
  markGuide,
  markGuideShown,
  pickChipHintCandidate,
} from '@/lib/feed/discoveryGuide'
import type { PostRecord } from '@/lib/feed/postRecords'

/** Picks the one card whose chips get the hint: the first with a category that comes into view. */
export function useChipHint(showChipHint: boolean) {
  const [candidate, setCandidate] = useState<string | null>(null)
  const [heldPost, setHeldPost] = useState<string | null>(null)
  if (showChipHint && !heldPost && candidate) setHeldPost(candidate)

  const hintPostId = showChipHint ? heldPost : null
  useEffect(() => {
    if (hintPostId && markGuideShown('chipHint')) {
      track(AnalyticsEvents.discoveryGuideShown, { surface: 'feed_chip', version: GUIDE_VERSION })
    }
  }, [hintPostId])

  return {
    hintPostId,
    onViewableItemsChanged: ({ viewableItems }: { viewableItems: ViewToken<PostRecord>[] }) =>
      // A list that just got shorter may still report rows that are gone.
      setCandidate(pickChipHintCandidate(viewableItems.filter(({ item }) => item))),
    onDismissCategoryHint: () => markGuide('chipHintDismissed'),
  }
}
