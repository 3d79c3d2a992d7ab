import { useEffect } from 'react'
import { View, type StyleProp, type ViewStyle } from 'react-native'
import Animated, {
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated'

/** A pulsing grey block in the shape of what is loading. */
export function Skeleton({ style }: { style?: StyleProp<ViewStyle> }) {
  const opacity = useSharedValue(0.5)
  useEffect(() => {
    opacity.set(withRepeat(withTiming(1, { duration: 700 }), -1, true))
  }, [opacity])
  const pulse = useAnimatedStyle(() => ({ opacity: opacity.get() }))
  return <Animated.View style={[BLOCK, style, pulse]} />
}

const BLOCK = { backgroundColor: 'rgba(138, 138, 153, 0.22)', borderRadius: 8 } as const

const keys = (count: number) => Array.from({ length: count }, (_, index) => index)

const AvatarLines = () => (
  <View className="flex-row items-center gap-3">
    <Skeleton style={{ width: 40, height: 40, borderRadius: 20 }} />
    <View className="flex-1 gap-2">
      <Skeleton style={{ width: '45%', height: 12 }} />
      <Skeleton style={{ width: '28%', height: 10 }} />
    </View>
  </View>
)

const placeholder = {
  accessibilityElementsHidden: true,
  importantForAccessibility: 'no-hide-descendants',
} as const

export function FeedSkeleton({ count = 3, topOffset = 0 }: { count?: number; topOffset?: number }) {
  return (
    <View {...placeholder} style={{ paddingTop: topOffset }} className="gap-3">
      {keys(count).map((key) => (
        <View key={key} className="gap-3 pt-3">
          <View className="px-4">
            <AvatarLines />
          </View>
          <Skeleton style={{ width: '100%', aspectRatio: 1, borderRadius: 0 }} />
          <View className="gap-2 px-4">
            <Skeleton style={{ width: '80%', height: 12 }} />
            <Skeleton style={{ width: '55%', height: 12 }} />
          </View>
        </View>
      ))}
    </View>
  )
}

export function GridSkeleton({ count = 6, cellWidth }: { count?: number; cellWidth: number }) {
  return (
    <View {...placeholder} className="flex-row flex-wrap gap-3">
      {keys(count).map((key) => (
        <View key={key} style={{ width: cellWidth }} className="gap-2">
          <Skeleton style={{ width: cellWidth, height: cellWidth, borderRadius: 14 }} />
          <Skeleton style={{ width: '85%', height: 12 }} />
          <Skeleton style={{ width: '50%', height: 10 }} />
        </View>
      ))}
    </View>
  )
}

export function ListSkeleton({ count = 6 }: { count?: number }) {
  return (
    <View {...placeholder} className="gap-5 p-4">
      {keys(count).map((key) => (
        <AvatarLines key={key} />
      ))}
    </View>
  )
}
