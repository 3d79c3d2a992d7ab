import AsyncStorage from '@react-native-async-storage/async-storage'

import { numberedRoom } from '@/lib/cabinet/fixture/syncWorld'
import {
  isCabinetWorkspaceDeleted,
  rememberDeletedCabinetAccount,
  retryDeletedCabinetWorkspaces,
} from '@/lib/cabinet/sync/cabinetSyncCleanup'
import { EMPTY_WORKSPACE, readWorkspace } from '@/lib/cabinet/sync/workspace'
import {
  cabinetDeleteReceiptKey,
  cabinetSyncLocalStore,
  getCabinetWorkspaceKey,
} from '@/lib/cabinet/sync/workspaceStore'

jest.mock('expo-crypto', () => ({
  CryptoDigestAlgorithm: { SHA256: 'sha256' },
  digestStringAsync: async (algorithm: string, text: string) =>
    jest.requireActual('node:crypto').createHash(algorithm).update(text).digest('hex'),
}))
jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))
jest.mock('@/lib/core/settings', () => {
  const { settings } = jest.requireActual('@/lib/core/settings')
  return { settings: { ...settings, cabinetLabUrl: 'https://lab.example' } }
})

beforeEach(() => AsyncStorage.clear())

test('a journal is only overwritten by a writer that knows its current text', async () => {
  const store = cabinetSyncLocalStore('room')
  const writes = [
    store.writeLocal('1', null),
    store.writeLocal('2', null),
    store.writeLocal('3', '1'),
  ]
  expect((await Promise.allSettled(writes)).map(({ status }) => status)).toEqual([
    'fulfilled',
    'rejected',
    'fulfilled',
  ])
  expect(await store.readLocal()).toBe('3')
})

const journal = (changes: object) => JSON.stringify({ ...EMPTY_WORKSPACE, ...changes })
const write = { expectedRevision: '1', writeId: 'w', intent: 'save', payloadJson: '{}' }

test.each([
  ['a list instead of an object', '[]'],
  ['a newer storage version', journal({ storageVersion: 2 })],
  ['a missing field', journal({ draft: undefined })],
  ['an invalid revision', journal({ base: { revision: '01' } })],
  ['a conflict without a revision', journal({ conflict: { invalid: false, clear: false } })],
  ['a write with an unknown intent', journal({ pending: { ...write, intent: 'drop' } })],
  ['a write without a valid room', journal({ pending: write })],
  ['a damaged recovery copy', journal({ recovered: { ...numberedRoom(1), codec: 'B2' } })],
])('refuses a journal with %s', (_name, text) => {
  expect(() => readWorkspace(text)).toThrow()
})

test('a deleted account leaves nothing behind, here or in the page', async () => {
  const keys = await Promise.all(['mei', 'ann'].map(getCabinetWorkspaceKey))
  const [mei = '', ann = ''] = keys
  await cabinetSyncLocalStore(mei).writeLocal('room', null)
  await rememberDeletedCabinetAccount('mei')
  await rememberDeletedCabinetAccount('ann')
  await AsyncStorage.setItem(cabinetDeleteReceiptKey('no key'), 'pending')
  expect(await cabinetSyncLocalStore(mei).readLocal()).toBeNull()
  await expect(cabinetSyncLocalStore(mei).writeLocal('late', null)).rejects.toThrow('deleted')

  const clear = jest.fn(async (key: string) => key === ann)
  await retryDeletedCabinetWorkspaces(() => true, clear)
  expect(clear.mock.calls.flat().sort()).toEqual([...keys].sort())
  clear.mockClear().mockResolvedValue(true)
  await retryDeletedCabinetWorkspaces(() => true, clear)
  expect(clear.mock.calls).toEqual([[mei]])
  await rememberDeletedCabinetAccount('mei')
  await retryDeletedCabinetWorkspaces(() => true, clear)
  expect(clear).toHaveBeenCalledTimes(1)
  expect(await isCabinetWorkspaceDeleted(mei)).toBe(true)
})
