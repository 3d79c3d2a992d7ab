import { Keyboard, type LayoutChangeEvent, type ScrollView } from 'react-native'
import { useScrollOffset, type AnimatedRef } from 'react-native-reanimated'

/** A page's header, and below it the lines that are being typed. */
const ROOM_ABOVE = 200

/**
 * Returns an `onLayout` for what appears below a text field while its text is typed: the page then
 * scrolls until the keyboard doesn't cover it. Android itself only keeps the cursor in view.
 */
export function useUncovering(page: AnimatedRef<ScrollView>) {
  const offset = useScrollOffset(page)
  return ({ currentTarget }: LayoutChangeEvent) => {
    // Browsers know no more than this about the keyboard.
    if (!Keyboard.isVisible()) return
    currentTarget.measureInWindow((_x, y, _width, height) => {
      const keyboardTop = Keyboard.metrics()?.screenY ?? Infinity
      const distance = Math.min(y + height - keyboardTop, y - ROOM_ABOVE)
      if (distance > 0) page.current?.scrollTo({ y: offset.get() + distance })
    })
  }
}
