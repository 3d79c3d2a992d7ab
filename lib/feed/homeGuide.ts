import { useFocusEffect } from 'expo-router'
import { useEffect, useEffectEvent, useState } from 'react'
import type { LayoutChangeEvent } from 'react-native'

import { useGuestMode } from '@/lib/core/session/session'
import {
  cardVariant,
  decideHint,
  decideHomeSlot,
  endCardStay,
  guideScope,
  sessionInfo,
  useDiscoveryGuide,
} from '@/lib/feed/discoveryGuide'
import { useGettingStartedVisibility } from '@/lib/feed/gettingStarted'

/** A constant: with a new callback, `useFocusEffect` runs its cleanup as if the screen was left. */
const endCardStayOnBlur = () => endCardStay

/** What the home feed shows to new readers, above its first post and on a card's chips. */
export function useHomeGuide(isMemberReady: boolean, headerVisible: boolean) {
  const scope = guideScope(useGuestMode())
  const snapshot = useDiscoveryGuide(scope)
  const checklist = useGettingStartedVisibility(isMemberReady)
  useFocusEffect(endCardStayOnBlur)

  const info = sessionInfo(scope, snapshot)
  const latestSlot = decideHomeSlot(checklist, snapshot, scope, info)
  const latestVariant = latestSlot === 'discovery' ? cardVariant(snapshot.flags) : null
  // What stands above the first post changes only near the top. Further down, the posts that somebody
  // reads, or returns to, would move. Only a card that they close goes at once.
  const [{ slot, variant }, setShown] = useState({ slot: latestSlot, variant: latestVariant })
  const isLatest = slot === latestSlot && variant === latestVariant
  const isClosed = slot === 'discovery' && snapshot.flags.cardDismissed
  if ((headerVisible || isClosed) && !isLatest) {
    setShown({ slot: latestSlot, variant: latestVariant })
  }
  return {
    slot,
    variant,
    // A card that waits for the reader's return to the top comes before the hint.
    showChipHint:
      latestSlot !== 'discovery' &&
      checklist !== 'pending' &&
      decideHint('chipHint', snapshot, scope, info),
    headerVisible,
  }
}
export type HomeGuide = ReturnType<typeof useHomeGuide>

/** Calls `onSeen` once a block has some height and is in view. Returns the block's `onLayout`. */
export function useWhenSeen(inView: boolean, onSeen: () => void) {
  const [isLaidOut, setLaidOut] = useState(false)
  const reportSeen = useEffectEvent(onSeen)
  useEffect(() => {
    if (isLaidOut && inView) reportSeen()
  }, [isLaidOut, inView])
  return ({ nativeEvent }: LayoutChangeEvent) => {
    if (nativeEvent.layout.height > 0) setLaidOut(true)
  }
}
