import { act, render, screen } from '@testing-library/react-native'

import { ToastHost } from '@/components/shell/ToastHost'
import { toast } from '@/lib/core/toast'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

const pass = (ms: number) => act(() => jest.advanceTimersByTime(ms))

test('a newer toast takes the place of the older one and stays its full time', () => {
  toast('sent before anybody looks')
  render(<ToastHost />)
  expect(screen.toJSON()).toBeNull()

  act(() => toast('first'))
  pass(1000)
  act(() => toast('second', 'error'))
  expect(screen.queryByText('first')).toBeNull()
  pass(2459)
  expect(screen.getByText('second')).toBeTruthy()
  pass(1)
  expect(screen.toJSON()).toBeNull()
})
