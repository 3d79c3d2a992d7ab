import { act, fireEvent, render, screen } from '@testing-library/react-native'
import { useEffect } from 'react'
import { Dimensions, Text, View } from 'react-native'
import Animated, { getAnimatedStyle } from 'react-native-reanimated'

import { ListUnderHeader, UnderHeader } from '@/components/core/lists/ListUnderHeader'
import { useSlidingHeader } from '@/lib/core/lists/slidingHeader'

function Screen({ hasFailed }: { hasFailed: boolean }) {
  const header = useSlidingHeader(300)
  return (
    <>
      <Animated.View testID="bar" style={header.bar.slide} />
      {hasFailed ? (
        <UnderHeader header={header}>
          <Text>failed</Text>
        </UnderHeader>
      ) : (
        <Animated.ScrollView testID="list" onScroll={header.onScroll}>
          <View />
        </Animated.ScrollView>
      )}
    </>
  )
}

const settle = () => act(() => jest.advanceTimersByTime(500))
const barOffset = () => getAnimatedStyle(screen.getByTestId('bar') as never).transform

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('the header comes back when something else replaces a scrolled list', () => {
  render(<Screen hasFailed={false} />)
  fireEvent.scroll(screen.getByTestId('list'), { nativeEvent: { contentOffset: { x: 0, y: 900 } } })
  settle()
  expect(barOffset()).toEqual([{ translateY: -300 }])

  screen.rerender(<Screen hasFailed />)
  settle()
  expect(barOffset()).toEqual([{ translateY: 0 }])
})

test('rotating the phone keeps the content of a list, with the video that plays in it', () => {
  const mount = jest.fn()
  function Content() {
    useEffect(() => mount(), [])
    return null
  }
  function Results() {
    return (
      <ListUnderHeader
        header={useSlidingHeader(300)}
        data={[]}
        renderItem={() => null}
        ListHeaderComponent={<Content />}
        onRefresh={async () => {}}
      />
    )
  }
  const turn = (width: number, height: number) =>
    act(() => Dimensions.set({ window: { width, height, scale: 2, fontScale: 1 } }))

  turn(412, 915)
  render(<Results />)
  turn(915, 412)
  expect(mount).toHaveBeenCalledTimes(1)
})
