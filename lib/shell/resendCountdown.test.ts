import { act, renderHook } from '@testing-library/react-native'
import { AppState } from 'react-native'

import { useResendCountdown } from '@/lib/shell/resendCountdown'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('the countdown goes on while the member reads the code in another app', () => {
  const listen = jest.spyOn(AppState, 'addEventListener')
  const { result } = renderHook(() => useResendCountdown(() => {}))
  act(() => result.current.start(60, 'mika@example.com'))
  act(() => jest.advanceTimersByTime(990))
  // Timers stand still in the background. The one that is due fires right after the return.
  jest.setSystemTime(Date.now() + 39_500)
  act(() => {
    listen.mock.lastCall![1]('active')
    jest.advanceTimersByTime(10)
  })
  // 19.5 seconds are left. The backend refuses to send a code earlier.
  expect(result.current.seconds).toBe(20)
})
