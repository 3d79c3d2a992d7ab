import { renderHook } from '@testing-library/react-native'
import postcss from 'postcss'
import type { PropsWithChildren } from 'react'
import { StatusBar, useColorScheme } from 'react-native'
import { SafeAreaProvider } from 'react-native-safe-area-context'
import tailwind from 'tailwindcss'

import { useInsets, useThemeColors } from '@/lib/core/theme'
import config from '@/tailwind.config'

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

test('text is regular unless another class makes it bold', async () => {
  const content = [{ raw: 'font-display font-bold text-sm' }]
  const { css } = await postcss([tailwind({ ...config, content })]).process(
    '@tailwind utilities;',
    {
      from: undefined,
    },
  )
  expect(css.match(/(?<=font-weight: )\d+/g)).toEqual(['400', '700', '700'])
})
