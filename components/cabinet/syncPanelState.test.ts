import { act, renderHook } from '@testing-library/react-native'

import { useSyncPanel } from '@/components/cabinet/syncPanelState'
import type { CabinetSyncHost } from '@/lib/cabinet/sync/host'
import type { CabinetSyncPhase } from '@/lib/cabinet/sync/status'

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('ignores taps only for half a second each time it opens by itself', () => {
  const hostIn = (status: CabinetSyncPhase) =>
    ({ syncView: { status, writable: true, hasRecovery: false } }) as CabinetSyncHost
  const { result, rerender } = renderHook(
    ([status, isPhotoMode]: [CabinetSyncPhase, boolean?]) =>
      useSyncPanel(hostIn(status), 0, isPhotoMode === true),
    { initialProps: ['synced'] },
  )
  const opens = () => {
    expect(result.current).toMatchObject({ isOpen: true, isSettled: false })
    act(() => jest.advanceTimersByTime(500))
    expect(result.current.isSettled).toBe(true)
  }
  rerender(['conflict'])
  opens()

  // As after returning to the app: the cloud is read again, and the conflict is still there.
  act(() => result.current.setIsOpen(false))
  rerender(['syncing'])
  rerender(['conflict'])
  opens()

  rerender(['synced'])
  expect(result.current).toMatchObject({ isOpen: true, isSettled: true })

  act(() => result.current.setIsOpen(false))
  rerender(['conflict', true])
  act(() => jest.advanceTimersByTime(5_000))
  rerender(['conflict'])
  opens()
})

test('keeps taking taps when another read of the cloud finds the same conflict', () => {
  const { result, rerender } = renderHook(
    (status: CabinetSyncPhase) =>
      useSyncPanel({ syncView: { status, conflictRevision: '2' } } as CabinetSyncHost, 0, false),
    { initialProps: 'conflict' },
  )
  act(() => jest.advanceTimersByTime(500))
  rerender('syncing')
  rerender('conflict')
  expect(result.current).toMatchObject({ isOpen: true, isSettled: true })
})
