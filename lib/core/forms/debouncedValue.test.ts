import { act, renderHook } from '@testing-library/react-native'

import { useDebouncedValue } from '@/lib/core/forms/debouncedValue'

test('a debounced value waits for the last change', () => {
  jest.useFakeTimers()
  const { result, rerender } = renderHook(
    ({ typed }: { typed: number }) => useDebouncedValue(typed),
    {
      initialProps: { typed: 0 },
    },
  )
  for (let typed = 1; typed <= 10; typed++) {
    rerender({ typed })
    act(() => jest.advanceTimersByTime(100))
    expect(result.current).toBe(0)
  }
  act(() => jest.advanceTimersByTime(200))
  expect(result.current).toBe(10)
  jest.useRealTimers()
})
