import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { useFeatureFlag } from '@/lib/core/backend/featureFlags'

const mockRead = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: { from: () => ({ select: () => mockRead() }) },
}))

let cache: QueryClient
beforeEach(() => {
  mockRead.mockReset()
  cache = new QueryClient({ defaultOptions: { queries: { gcTime: Infinity } } })
})
afterEach(() => cache.clear())

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={cache}>{children}</QueryClientProvider>
)

const flags = (enabled = true) =>
  renderHook(
    () => [
      useFeatureFlag('market_post_gate', enabled),
      useFeatureFlag('received_likes_rpc', enabled),
    ],
    { wrapper },
  ).result

test('flags come from one read of the backend, unknown ones are ignored', async () => {
  mockRead.mockResolvedValue({
    data: [
      { key: 'market_post_gate', enabled: true },
      { key: 'toString', enabled: true },
    ],
    error: null,
  })
  const result = flags()
  expect(result.current).toEqual([false, false])
  await waitFor(() => expect(result.current).toEqual([true, false]))
  expect(cache.getQueryData(['feature-flags'])).toEqual({ market_post_gate: true })

  expect(flags(false).current).toEqual([true, false])
  expect(mockRead).toHaveBeenCalledTimes(1)
})

test('a failed read leaves every flag off and is not repeated', async () => {
  mockRead.mockResolvedValue({ data: null, error: { code: '42501' } })
  flags()
  await waitFor(() => expect(cache.getQueryData(['feature-flags'])).toEqual({}))
  expect(flags().current).toEqual([false, false])
  expect(mockRead).toHaveBeenCalledTimes(1)
})

test('nothing is read while reading is disabled', () => {
  expect(flags(false).current).toEqual([false, false])
  expect(mockRead).not.toHaveBeenCalled()
})
