import type { PropsWithChildren } from 'react'
import { ScrollView, useWindowDimensions } from 'react-native'

import { useInsets } from '@/lib/core/theme'

/** The part of the window's height that the sheet may cover, and the height of its header. */
const COVERED = 0.7
const HEADER_HEIGHT = 72

interface SheetRowsProps extends PropsWithChildren {
  /** Called when less than half of the visible height is left to scroll. */
  onEndReached?: () => void
}

/** The rows of a `Sheet` that `scrollsItself`. They leave part of the screen behind it visible. */
export function SheetRows({ onEndReached, children }: SheetRowsProps) {
  const { height } = useWindowDimensions()
  const { bottom } = useInsets()
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={{ maxHeight: height * COVERED - HEADER_HEIGHT }}
      contentContainerStyle={{ paddingBottom: bottom + 16 }}
      scrollEventThrottle={100}
      onScroll={({ nativeEvent: { contentOffset, contentSize, layoutMeasurement } }) => {
        const left = contentSize.height - contentOffset.y - layoutMeasurement.height
        if (left < layoutMeasurement.height / 2) onEndReached?.()
      }}
    >
      {children}
    </ScrollView>
  )
}
