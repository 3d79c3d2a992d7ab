import { useState } from 'react'
import type { LayoutChangeEvent } from 'react-native'
import {
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'
import { scheduleOnRN } from 'react-native-worklets'

/** A list scrolled less than this counts as near its top. */
export const HEADER_VISIBLE_MAX_Y = 80
/** Slower scrolling leaves the header as it is. */
const SCROLL_DELTA = 6
const SLIDE_MS = 180

/** Whether the header shows once the list has scrolled by `dy` to `y`. */
export function isHeaderShown(y: number, dy: number, topH: number, barShown: boolean): boolean {
  'worklet'
  if (y <= topH) return true
  return Math.abs(dy) > SCROLL_DELTA ? dy < 0 : barShown
}

/**
 * A header above a list that slides out on scrolling down and back in on scrolling up. This runs on
 * the UI thread; the screen re-renders only when the list reaches or leaves its top.
 */
export function useSlidingHeader(expectedHeight: number) {
  const [topH, setTopH] = useState(expectedHeight)
  const [listNearTop, setListNearTop] = useState(true)
  const barTranslateY = useSharedValue(0)
  const barShown = useSharedValue(true)
  const lastScrollY = useSharedValue(0)
  const nearTopSV = useSharedValue(true)

  const onScroll = useAnimatedScrollHandler(({ contentOffset: { y } }) => {
    const near = y < HEADER_VISIBLE_MAX_Y
    if (near !== nearTopSV.get()) {
      nearTopSV.set(near)
      scheduleOnRN(setListNearTop, near)
    }
    const shown = isHeaderShown(y, y - lastScrollY.get(), topH, barShown.get())
    lastScrollY.set(y)
    if (shown === barShown.get()) return
    barShown.set(shown)
    barTranslateY.set(withTiming(shown ? 0 : -topH, { duration: SLIDE_MS }))
  })
  const slide = useAnimatedStyle(() => ({ transform: [{ translateY: barTranslateY.get() }] }))
  const onLayout = (event: LayoutChangeEvent) => setTopH(event.nativeEvent.layout.height)

  /** Shows the header again. Call it when another list replaces this one: it begins at the top. */
  const show = () => {
    lastScrollY.set(0)
    nearTopSV.set(true)
    setListNearTop(true)
    barShown.set(true)
    barTranslateY.set(0)
  }
  return { topH, listNearTop, onScroll, show, bar: { onLayout, slide } }
}

export type SlidingHeader = ReturnType<typeof useSlidingHeader>
