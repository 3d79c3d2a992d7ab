import type { PropsWithChildren } from 'react'
import { View, type StyleProp, type ViewStyle } from 'react-native'
import Animated from 'react-native-reanimated'

import type { SlidingHeader } from '@/lib/core/lists/slidingHeader'
import { useDesktopColumn } from '@/lib/core/screens/wideWindow'
import { useInsets } from '@/lib/core/theme'

const OVER_LIST = { position: 'absolute', top: 0, right: 0, left: 0 } as const

interface SlidingBarProps extends PropsWithChildren {
  header: Pick<SlidingHeader, 'bar'>
  className: string
  /** For another background colour. */
  style?: StyleProp<ViewStyle>
}

/** A bar over the top of a list. When it slides away, a strip behind the status bar remains. */
export function SlidingBar({ header: { bar }, className, style, children }: SlidingBarProps) {
  const { top } = useInsets()
  const column = useDesktopColumn()
  return (
    <>
      <Animated.View onLayout={bar.onLayout} style={[OVER_LIST, { zIndex: 10 }, bar.slide]}>
        <View style={style} className={`border-b border-line ${className}`}>
          <View style={[{ paddingTop: top + 8 }, column]}>{children}</View>
        </View>
      </Animated.View>
      <View style={[OVER_LIST, { zIndex: 11, height: top }, style]} className={className} />
    </>
  )
}
