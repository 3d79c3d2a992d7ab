import { renderHook } from '@testing-library/react-native'
import type { PropsWithChildren } from 'react'
import { StatusBar, useColorScheme } from 'react-native'
import { SafeAreaProvider } from 'react-native-safe-area-context'

import { useInsets, useThemeColors } from '@/lib/core/theme'

test('colours follow the scheme', () => {
  const { result, rerender } = renderHook(useThemeColors)
  expect(result.current.ink).toBe('#1c1d2b')
  jest.mocked(useColorScheme).mockReturnValue('dark')
  rerender({})
  expect(result.current.ink).toBe('#ececf2')
})

test.each([
  [0, 24, 24],
  [47, 24, 47],
  [30, undefined, 30],
])('with a safe area of %s and a status bar of %s the top is %s', (top, statusBar, expected) => {
  jest.replaceProperty(StatusBar, 'currentHeight', statusBar)
  const insets = { top, right: 0, bottom: 0, left: 0 }
  const wrapper = ({ children }: PropsWithChildren) => (
    <SafeAreaProvider initialMetrics={{ frame: { x: 0, y: 0, width: 390, height: 844 }, insets }}>
      {children}
    </SafeAreaProvider>
  )
  expect(renderHook(useInsets, { wrapper }).result.current.top).toBe(expected)
})
