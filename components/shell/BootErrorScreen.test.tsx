import { render } from '@testing-library/react-native'

import { BootErrorScreen } from '@/components/shell/BootErrorScreen'

let mockIsOffline = false
jest.mock('@/lib/shell/connectivity', () => ({ useIsOffline: () => mockIsOffline }))
jest.mock('@/lib/core/session/signOut', () => ({ signOutAndUnregisterPushToken: jest.fn() }))

test('retries once when the network is back, and not before', () => {
  const retry = jest.fn()
  const { rerender } = render(<BootErrorScreen onRetry={retry} />)
  const report = (isOffline: boolean) => {
    mockIsOffline = isOffline
    rerender(<BootErrorScreen onRetry={() => retry()} />)
  }
  report(true)
  report(true)
  expect(retry).not.toHaveBeenCalled()
  report(false)
  report(false)
  expect(retry).toHaveBeenCalledTimes(1)
})
