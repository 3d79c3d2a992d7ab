import type { PropsWithChildren } from 'react'
import { ScrollView, useWindowDimensions } from 'react-native'

import { useInsets } from '@/lib/core/theme'

/** The part of the window that a sheet of rows may cover, and what of that its header takes. */
const COVERED = 0.7
const HEADER_HEIGHT = 72

interface SheetRowsProps extends PropsWithChildren {
  /** When less than half of what is visible is left to scroll. */
  onEndReached?: () => void
}

/** Rows of a sheet that `scrollsItself` and leaves the screen behind it in view. */
export function SheetRows({ onEndReached, children }: SheetRowsProps) {
  const { height } = useWindowDimensions()
  const { bottom } = useInsets()
  return (
    <ScrollView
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
