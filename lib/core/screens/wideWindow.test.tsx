import { renderHook } from '@testing-library/react-native'
import { Dimensions } from 'react-native'

import { ContentWidthProvider, useContentWidth, useIsDesktop } from '@/lib/core/screens/wideWindow'

test.each([
  [700, false, 700],
  [767, false, 767],
  [768, true, 640],
  [1000, true, 640],
])('in a window %s wide, wide is %s and content gets %s', (width, wide, content) => {
  Dimensions.set({ window: { width, height: 800, scale: 2, fontScale: 1 } })
  expect(renderHook(useIsDesktop).result.current).toBe(wide)
  expect(renderHook(useContentWidth).result.current).toBe(content)
})

test('inside the tabs the content has what the rail leaves', () => {
  const { result } = renderHook(useContentWidth, {
    wrapper: ({ children }) => <ContentWidthProvider value={560}>{children}</ContentWidthProvider>,
  })
  expect(result.current).toBe(560)
})
