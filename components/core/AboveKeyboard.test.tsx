import { act, fireEvent, render } from '@testing-library/react-native'
import { DeviceEventEmitter, StyleSheet, Text } from 'react-native'

import { AboveKeyboard } from '@/components/core/AboveKeyboard'
import { ScreenTop } from '@/lib/core/screens/screenTop'

test.each([
  ['', 0],
  [', below a notice', 18],
])('makes room for the keyboard, and leaves no gap once it has closed%s', async (_, notice) => {
  const screen = render(
    <ScreenTop value={notice}>
      <AboveKeyboard>
        <Text>content</Text>
      </AboveKeyboard>
    </ScreenTop>,
  )
  const space = () => StyleSheet.flatten(screen.root.props.style).paddingBottom
  const tell = (event: string, screenY: number) =>
    act(async () => DeviceEventEmitter.emit(event, { endCoordinates: { screenY } }))
  await act(async () =>
    fireEvent(screen.root, 'layout', {
      nativeEvent: { layout: { x: 0, y: 0, width: 360, height: 800 - notice } },
      persist: () => {},
    }),
  )

  expect(space()).toBe(0)
  await tell('keyboardDidShow', 480)
  expect(space()).toBe(320)
  await tell('keyboardDidHide', 800)
  expect(space()).toBe(0)
  await tell('keyboardDidShow', 480)
  expect(space()).toBe(320)
})
