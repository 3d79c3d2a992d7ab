import { act, renderHook } from '@testing-library/react-native'

import { useSyncPanel } from '@/components/cabinet/syncPanelState'
import type { CabinetSyncHost } from '@/lib/cabinet/sync/host'
import type { CabinetSyncPhase } from '@/lib/cabinet/sync/status'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('takes taps half a second after each time it opened by itself, and while it is open', () => {
  const hostIn = (status: CabinetSyncPhase) =>
    ({ syncView: { status, writable: true, hasRecovery: false } }) as CabinetSyncHost
  const { result, rerender } = renderHook(
    ([status, isPhotoMode]: [CabinetSyncPhase, boolean?]) =>
      useSyncPanel(hostIn(status), 0, isPhotoMode === true),
    { initialProps: ['synced'] },
  )
  const opens = () => {
    expect(result.current).toMatchObject({ isOpen: true, isRead: false })
    act(() => jest.advanceTimersByTime(500))
    expect(result.current.isRead).toBe(true)
  }
  rerender(['conflict'])
  opens()

  // Back in the app, the cloud is asked again.
  act(() => result.current.setIsOpen(false))
  rerender(['syncing'])
  rerender(['conflict'])
  opens()

  rerender(['synced'])
  expect(result.current).toMatchObject({ isOpen: true, isRead: true })

  act(() => result.current.setIsOpen(false))
  rerender(['conflict', true])
  act(() => jest.advanceTimersByTime(5_000))
  rerender(['conflict'])
  opens()
})

test('goes on taking taps while the cloud is asked again about the same question', () => {
  const { result, rerender } = renderHook(
    (status: CabinetSyncPhase) =>
      useSyncPanel({ syncView: { status, conflictRevision: '2' } } as CabinetSyncHost, 0, false),
    { initialProps: 'conflict' },
  )
  act(() => jest.advanceTimersByTime(500))
  rerender('syncing')
  rerender('conflict')
  expect(result.current).toMatchObject({ isOpen: true, isRead: true })
})
