import { act, fireEvent, screen } from '@testing-library/react-native'
import { ScrollView } from 'react-native'

/** Swipes a horizontal pager, the only scroll view on the screen, to an offset and lets it rest. */
export function settlePager(x: number, page: { width: number; height: number }, pages: number) {
  const contentSize = { width: page.width * pages, height: page.height }
  const nativeEvent = { contentOffset: { x, y: 0 }, contentSize, layoutMeasurement: page }
  const frame = screen.UNSAFE_getByType(ScrollView)
  fireEvent(frame, 'layout', { nativeEvent: { layout: page } })
  fireEvent(frame, 'contentSizeChange', contentSize.width, contentSize.height)
  fireEvent.scroll(frame, { nativeEvent })
  fireEvent(frame, 'momentumScrollEnd', { nativeEvent })
  act(() => jest.runOnlyPendingTimers())
}
