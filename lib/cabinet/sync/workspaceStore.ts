import AsyncStorage from '@react-native-async-storage/async-storage'
import * as Crypto from 'expo-crypto'

import { inOrder } from '@/lib/core/inOrder'

const PREFIX = 'tandrelix:cabinetSync:v1:'

/** Marks the workspace of a deleted account: `pending` until the page has cleared its copy too. */
export const cabinetDeleteReceiptPrefix = `${PREFIX}deleted:`

export const cabinetDeleteReceiptKey = (workspaceKey: string) =>
  cabinetDeleteReceiptPrefix + workspaceKey

/** The key under which app and page store a member's room: a hash, so it doesn't reveal the id. */
export const getCabinetWorkspaceKey = (memberId: string): Promise<string> =>
  Crypto.digestStringAsync(Crypto.CryptoDigestAlgorithm.SHA256, PREFIX + memberId)

export const newCabinetSyncId = (): string => Crypto.randomUUID()

/** The journal of one workspace, as text. */
export function cabinetSyncLocalStore(workspaceKey: string) {
  const key = PREFIX + workspaceKey
  const unreadableKey = `${PREFIX}unreadable:${workspaceKey}`
  return {
    readLocal: () => AsyncStorage.getItem(key),

    /** Writes the journal, but only if the stored text is still the expected one. */
    writeLocal: (next: string, expected: string | null) =>
      inOrder(key, async () => {
        if ((await AsyncStorage.getItem(cabinetDeleteReceiptKey(workspaceKey))) !== null) {
          throw new Error('Cabinet workspace deleted')
        }
        if ((await AsyncStorage.getItem(key)) !== expected) {
          throw new Error('Cabinet workspace changed in another tab')
        }
        await AsyncStorage.setItem(key, next)
      }),

    /** Moves a journal that can't be read to another key, so that a new one can be started. */
    setAside: (text: string) =>
      inOrder(key, async () => {
        await AsyncStorage.setItem(unreadableKey, text)
        await AsyncStorage.removeItem(key)
      }),

    remove: () =>
      inOrder(key, async () => {
        await AsyncStorage.multiRemove([key, unreadableKey])
        if ((await AsyncStorage.getItem(key)) !== null) {
          throw new Error('Cabinet workspace removal not confirmed')
        }
      }),
  }
}
