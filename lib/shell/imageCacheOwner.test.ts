import type AsyncStorage from '@react-native-async-storage/async-storage'
import { renderHook } from '@testing-library/react-native'

import { useSessionStore } from '@/lib/core/session/session'

import { beginAs, people, sessionOf } from '@/lib/shell/fixture/members'
import {
  bindImageCacheOwner,
  clearImageCaches,
  IMAGE_CACHE_OWNER_KEY,
  reconcileImageCacheOwner,
  useImageCacheOwner,
} from '@/lib/shell/imageCacheOwner'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')
const mockClearDisk = jest.fn()
jest.mock('expo-image', () => ({
  Image: { clearDiskCache: () => mockClearDisk(), clearMemoryCache: async () => true },
}))

let unbind = () => {}
const signIn = (id: string | null) =>
  useSessionStore.getState().setAuth(id ? sessionOf(id) : null, null)
const owner = async () => {
  for (let turn = 0; turn < 50; turn++) await Promise.resolve()
  return storage.getItem(IMAGE_CACHE_OWNER_KEY)
}

beforeEach(async () => {
  await storage.clear()
  mockClearDisk.mockReset().mockResolvedValue(true)
  beginAs(people.stillUnknown)
  unbind = bindImageCacheOwner()
})
afterEach(() => unbind())

test('the caches are emptied between two members, and not for the same one', async () => {
  signIn('mei')
  useSessionStore.getState().setLoading(false)
  expect(await owner()).toBe('mei')
  expect(mockClearDisk).not.toHaveBeenCalled()

  signIn(null)
  signIn('kai')
  expect(await owner()).toBe('kai')
  expect(mockClearDisk).toHaveBeenCalledTimes(1)
})

test('the caches have an owner also after Android has rebuilt the app’s window', async () => {
  const before = renderHook(() => useImageCacheOwner())
  renderHook(() => useImageCacheOwner())
  before.unmount()
  useSessionStore.getState().setLoading(false)
  signIn('mei')
  expect(await owner()).toBe('mei')
})

test('a start without a session clears nothing', async () => {
  await storage.setItem(IMAGE_CACHE_OWNER_KEY, 'mei')
  useSessionStore.getState().setLoading(false)
  expect(await owner()).toBe('mei')
  signIn('mei')
  expect(await owner()).toBe('mei')
  expect(mockClearDisk).not.toHaveBeenCalled()
})

test('caches that could not be emptied keep their owner', async () => {
  await reconcileImageCacheOwner('mei')
  mockClearDisk.mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('busy'))
  await reconcileImageCacheOwner('kai')
  await reconcileImageCacheOwner(undefined)
  expect(await owner()).toBe('mei')
  await reconcileImageCacheOwner('kai')
  expect(await owner()).toBe('kai')
})

test('clearing the disk cache fails after a timeout', async () => {
  jest.useFakeTimers()
  mockClearDisk.mockReturnValue(new Promise(() => {}))
  const cleared = clearImageCaches()
  await jest.advanceTimersByTimeAsync(15_000)
  expect(await cleared).toBe(false)
  jest.useRealTimers()
})
