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
  const slot = decideHomeSlot(checklist, snapshot, scope, info)
  return {
    slot,
    variant: slot === 'discovery' ? cardVariant(snapshot.flags) : null,
    showChipHint:
      slot !== 'discovery' &&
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
