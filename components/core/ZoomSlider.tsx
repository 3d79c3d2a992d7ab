import { useState } from 'react'
import { View } from 'react-native'
import { Gesture, GestureDetector } from 'react-native-gesture-handler'
import Animated, { useAnimatedStyle, type SharedValue } from 'react-native-reanimated'
import { scheduleOnRN } from 'react-native-worklets'

const KNOB = 20

interface ZoomSliderProps {
  zoom: SharedValue<number>
  max: number
  width: number
  label: string
  /** A worklet, called on every move. */
  onZoom: (zoom: number) => void
}

/** Sets a zoom from 1 to `max`; a tap on its track jumps there. */
export function ZoomSlider({ zoom, max, width, label, onZoom }: ZoomSliderProps) {
  /** The value for screen readers. The knob itself follows the finger without a render. */
  const [settled, setSettled] = useState(1)
  const settle = () => setSettled(zoom.get())

  const follow = (x: number) => {
    'worklet'
    onZoom(1 + (max - 1) * Math.min(1, Math.max(0, x / width)))
  }
  const sliding = Gesture.Pan()
    .withTestId('zoom-slider')
    .minDistance(0)
    .onBegin((event) => follow(event.x))
    .onUpdate((event) => follow(event.x))
    .onFinalize(() => scheduleOnRN(settle))

  const knobStyle = useAnimatedStyle(() => ({
    transform: [{ translateX: ((zoom.get() - 1) / (max - 1)) * width - KNOB / 2 }],
  }))
  const fillStyle = useAnimatedStyle(() => ({ width: ((zoom.get() - 1) / (max - 1)) * width }))

  return (
    <GestureDetector gesture={sliding}>
      <View
        accessible
        accessibilityRole="adjustable"
        accessibilityLabel={label}
        accessibilityValue={{ min: 100, max: max * 100, now: Math.round(settled * 100) }}
        accessibilityActions={[{ name: 'increment' }, { name: 'decrement' }]}
        onAccessibilityAction={({ nativeEvent }) => {
          const step = nativeEvent.actionName === 'increment' ? 0.5 : -0.5
          const next = Math.min(max, Math.max(1, settled + step))
          onZoom(next)
          setSettled(next)
        }}
        style={{ width, height: 44 }}
        className="justify-center self-center"
      >
        <View className="h-1 overflow-hidden rounded-full bg-white/30">
          <Animated.View style={fillStyle}>
            <View className="h-1 bg-accent" />
          </Animated.View>
        </View>
        <Animated.View style={[{ position: 'absolute', left: 0 }, knobStyle]}>
          <View
            style={{ width: KNOB, height: KNOB }}
            className="rounded-full border-2 border-white bg-accent"
          />
        </Animated.View>
      </View>
    </GestureDetector>
  )
}
