import { Image } from 'react-native'

import { receiveShare } from '@/lib/compose/receiveShare'
import { consumeShareHandoff } from '@/lib/compose/shareHandoff'

/** As on Android: only the last share is kept, until it is cleared. */
let mockShared: { shareType: string; value: string }[] = []
jest.mock('expo-sharing', () => ({
  getSharedPayloads: () => mockShared,
  clearSharedPayloads: () => {
    mockShared = []
  },
}))
jest.mock('expo-crypto', () => ({ randomUUID: jest.requireActual('node:crypto').randomUUID }))
const mockCopy = jest.fn(async () => {})
/** The size of each file in the cache. */
let mockSize = 9
jest.mock('expo-file-system', () => ({
  Paths: { cache: 'file:///cache/' },
  File: jest.fn((folder: string, name = '') => ({
    uri: folder + name,
    copy: mockCopy,
    bytes: async () => new Uint8Array(7),
    get size() {
      return mockSize
    },
    write: (bytes: Uint8Array) => {
      mockSize = bytes.length
    },
  })),
}))

test('what is shared while the photos of an earlier share are copied is taken in, too', async () => {
  jest.spyOn(Image, 'getSize').mockImplementation((_uri, done) => done?.(4, 3) as never)
  mockCopy.mockImplementationOnce(async () => {
    mockShared = [{ shareType: 'text', value: 'Second' }]
  })
  mockShared = [{ shareType: 'image', value: 'content://photos/1' }]
  expect(await receiveShare('me')).toBe(true)
  expect(consumeShareHandoff('me')).toMatchObject({
    images: [{ assetId: 'content://photos/1', width: 4, height: 3 }],
    text: 'Second',
  })
  expect(await receiveShare('me')).toBe(false)
})

test('a photo is read if copying it gives an empty file', async () => {
  jest.spyOn(Image, 'getSize').mockImplementation((_uri, done) => done?.(4, 3) as never)
  mockSize = 0
  mockShared = [{ shareType: 'image', value: 'content://mail/1' }]
  expect(await receiveShare('me')).toBe(true)
  expect(mockSize).toBe(7)
})
