/*
 * Runs the review request against mocked storage, a mocked store dialog and a mocked likes query.
 * The start counter and the "already shown" flag live in the storage mock, so repeated calls
 * within one test act like successive starts of the app.
 */
import type AsyncStorage from '@react-native-async-storage/async-storage'

import { maybeRequestReview } from '@/lib/shell/storeReview'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')
const mockStore = { isAvailableAsync: jest.fn(), requestReview: jest.fn() }
// Jest hoists this call above the constants, so the arrow functions look up `mockStore` only when
// called.
jest.mock('expo-store-review', () => ({
  isAvailableAsync: () => mockStore.isAvailableAsync(),
  requestReview: () => mockStore.requestReview(),
}))
const mockLikes = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: { rpc: (_name: string, { p_user }: { p_user: string }) => mockLikes(p_user) },
}))

beforeEach(async () => {
  await storage.clear()
  jest.clearAllMocks()
  mockStore.isAvailableAsync.mockResolvedValue(true)
  // Four likes are one short of the threshold, so by default only the number of starts decides.
  mockLikes.mockResolvedValue({ data: 4 })
})

test('the app asks for a review on its fifth start, and never again', async () => {
  for (let run = 1; run <= 4; run++) await maybeRequestReview('mei')
  expect(mockStore.requestReview).not.toHaveBeenCalled()
  await maybeRequestReview('mei')
  await maybeRequestReview('mei')
  expect(mockStore.requestReview).toHaveBeenCalledTimes(1)
  // Starts 1 to 4 query the likes. The fifth meets the start threshold first and skips the query;
  // the sixth call returns at the stored flag, before counting.
  expect(mockLikes).toHaveBeenCalledTimes(4)
  expect(await storage.getItem('review_app_opens')).toBe('5')
})

test('with five likes, the app asks sooner, once the phone can show the dialog', async () => {
  mockLikes.mockResolvedValue({ data: 5 })
  mockStore.isAvailableAsync.mockResolvedValueOnce(false)
  await maybeRequestReview('mei')
  expect(mockStore.requestReview).not.toHaveBeenCalled()
  await maybeRequestReview('mei')
  expect(mockStore.requestReview).toHaveBeenCalledTimes(1)
})

test('failures are ignored', async () => {
  mockLikes.mockRejectedValue(new Error('offline'))
  await expect(maybeRequestReview('mei')).resolves.toBeUndefined()
  expect(mockStore.requestReview).not.toHaveBeenCalled()
})
