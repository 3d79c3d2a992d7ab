/*
 * Runs the toast host on a fake clock to check how long a message stays and what becomes of one
 * sent in the background. Messages go through `toast`, and the tests read only what is rendered.
 */
import { act, render, screen } from '@testing-library/react-native'
import { AppState, type AppStateStatus } from 'react-native'

import { ToastHost } from '@/components/shell/ToastHost'
import { toast } from '@/lib/core/toast'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

const pass = (ms: number) => act(() => jest.advanceTimersByTime(ms))
const send = (...message: Parameters<typeof toast>) => act(async () => toast(...message))

test('a newer toast takes the place of the older one and stays its full time', async () => {
  toast('sent before anybody looks')
  render(<ToastHost />)
  expect(screen.toJSON()).toBeNull()

  await send('first')
  pass(1000)
  await send('second', 'error')
  expect(screen.queryByText('first')).toBeNull()
  // Together with the last millisecond below, this makes 2460 ms after the second toast: 2200
  // visible and 260 to unmount. The first toast's timer would have fired at 1460.
  pass(2459)
  expect(screen.getByText('second')).toBeTruthy()
  pass(1)
  expect(screen.toJSON()).toBeNull()
})

test('a toast that is sent in the background shows on return', async () => {
  const listen = jest.spyOn(AppState, 'addEventListener')
  const become = (state: AppStateStatus) =>
    act(async () => {
      AppState.currentState = state
      // Each recorded call holds the event name and the listener, so the state change is passed on
      // by hand.
      listen.mock.calls.forEach(([, tell]) => tell(state))
    })
  render(<ToastHost />)
  await become('background')
  await send('Report received')
  pass(60_000)
  await become('active')
  expect(screen.getByText('Report received')).toBeTruthy()
})
