import { act, renderHook } from '@testing-library/react-native'

import { useCropQueue } from '@/lib/core/images/cropQueue'
import { useSkippedDupToast } from '@/lib/core/images/skippedDupToast'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

jest.mock('@/lib/core/toast', () => ({ toast: jest.fn() }))

const images = (...uris: string[]) => uris.map((uri) => ({ uri, width: 4, height: 3 }))

test('images wait for their crop one after another, and a new batch replaces them', () => {
  const { result } = renderHook(() => useCropQueue())
  expect(result.current).toMatchObject({ current: null, progress: null, pendingCount: 0 })

  act(() => result.current.startBatch(images('a', 'b', 'c')))
  act(() => result.current.advance())
  expect(result.current).toMatchObject({
    current: { uri: 'b' },
    progress: { index: 2, total: 3 },
    remainingUris: ['b', 'c'],
  })

  act(() => result.current.startBatch(images('d', 'e')))
  expect(result.current.progress).toEqual({ index: 1, total: 2 })
  act(() => result.current.clear())
  expect(result.current).toMatchObject({ current: null, progress: null, remainingUris: [] })
})

test('skipped photos are reported in one toast after the last crop', async () => {
  await i18n.changeLanguage('en')
  const { result, rerender, unmount } = renderHook(
    ({ pending }: { pending: boolean }) => useSkippedDupToast(pending),
    { initialProps: { pending: false } },
  )
  result.current(0)
  result.current(1)
  expect(jest.mocked(toast).mock.calls).toEqual([['Skipped 1 duplicate photo', 'info']])

  result.current(2, true)
  rerender({ pending: true })
  result.current(1)
  expect(toast).toHaveBeenCalledTimes(1)
  rerender({ pending: false })
  expect(toast).toHaveBeenLastCalledWith('Skipped 3 duplicate photos', 'info')

  result.current(4, true)
  unmount()
  expect(toast).toHaveBeenCalledTimes(2)
})
