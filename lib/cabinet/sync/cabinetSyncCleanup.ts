import AsyncStorage from '@react-native-async-storage/async-storage'

import { getCabinetSyncConfig } from '@/lib/cabinet/sync/backend'
import {
  cabinetDeleteReceiptKey,
  cabinetDeleteReceiptPrefix,
  cabinetSyncLocalStore,
  getCabinetWorkspaceKey,
} from '@/lib/cabinet/sync/workspaceStore'

export const isCabinetWorkspaceDeleted = async (workspaceKey: string): Promise<boolean> =>
  (await AsyncStorage.getItem(cabinetDeleteReceiptKey(workspaceKey))) !== null

/** Removes a deleted account's room from this device. The page's own copy is removed later. */
export async function rememberDeletedCabinetAccount(memberId: string): Promise<void> {
  if (!getCabinetSyncConfig()) return
  const workspaceKey = await getCabinetWorkspaceKey(memberId)
  const receipt = cabinetDeleteReceiptKey(workspaceKey)
  if ((await AsyncStorage.getItem(receipt)) !== 'cleared') {
    await AsyncStorage.setItem(receipt, 'pending')
  }
  await cabinetSyncLocalStore(workspaceKey).remove()
}

/** Clears what is left of deleted accounts, here and in the page that is open now. */
export async function retryDeletedCabinetWorkspaces(
  isCurrent: () => boolean,
  clearInPage: (workspaceKey: string) => Promise<boolean>,
): Promise<void> {
  const keys = await AsyncStorage.getAllKeys()
  for (const receipt of keys.filter((key) => key.startsWith(cabinetDeleteReceiptPrefix))) {
    const workspaceKey = receipt.slice(cabinetDeleteReceiptPrefix.length)
    if (!/^[0-9a-f]{64}$/.test(workspaceKey)) continue
    if (!isCurrent()) return
    try {
      if ((await AsyncStorage.getItem(receipt)) !== 'pending' || !isCurrent()) continue
      await cabinetSyncLocalStore(workspaceKey).remove()
      if (isCurrent() && (await clearInPage(workspaceKey)) && isCurrent()) {
        await AsyncStorage.setItem(receipt, 'cleared')
      }
    } catch {
      // The receipt stays `pending`, so the next load of the page tries again.
    }
  }
}
