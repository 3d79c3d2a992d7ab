import { useEffect, useState, type PropsWithChildren } from 'react'
import { View } from 'react-native'
import { Gesture, GestureDetector } from 'react-native-gesture-handler'

import { useLatestRef } from '@/lib/core/latestRef'
import { createTapClassifier } from '@/lib/core/media/tapClassifier'
import { gestureOnce } from '@/lib/core/screens/tapOnce'

const DOUBLE_TAP_MS = 280
/** A touch that lasts or travels longer is a press or a swipe. */
const MAX_TAP_MS = 1000
const MAX_TAP_TRAVEL = 12

interface TapLayerProps extends PropsWithChildren {
  /** What it is, for screen readers. */
  label: string
  onSingleTap: () => void
  onDoubleTap: () => void
}

export function TapLayer({ label, onSingleTap, onDoubleTap, children }: TapLayerProps) {
  const handlers = useLatestRef({ onSingleTap, onDoubleTap })
  const [classifier] = useState(() =>
    createTapClassifier({
      windowMs: DOUBLE_TAP_MS,
      onSingle: () => gestureOnce(handlers.current.onSingleTap),
      onDouble: () => handlers.current.onDoubleTap(),
    }),
  )
  useEffect(() => () => classifier.dispose(), [classifier])

  const tap = Gesture.Tap()
    .withTestId('tap-layer')
    .runOnJS(true)
    .maxDuration(MAX_TAP_MS)
    .maxDistance(MAX_TAP_TRAVEL)
    .onBegin(() => classifier.begin())
    .onFinalize((_event, success) => classifier.end(success))
  return (
    <GestureDetector gesture={tap} touchAction="manipulation">
      <View
        accessible
        accessibilityRole="button"
        accessibilityLabel={label}
        // Screen readers trigger an action instead of a touch.
        accessibilityActions={[{ name: 'activate' }]}
        onAccessibilityAction={onSingleTap}
      >
        {children}
      </View>
    </GestureDetector>
  )
}
