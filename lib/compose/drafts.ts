import AsyncStorage from '@react-native-async-storage/async-storage'

/** Deletes every draft that the member left on this device. Never fails. */
export async function clearAllDrafts(owner: string): Promise<void> {
  try {
    const keys = await AsyncStorage.getAllKeys()
    const drafts = keys.filter((key) => key.startsWith(`draft:v1:${owner}:`))
    if (drafts.length > 0) await AsyncStorage.multiRemove(drafts)
  } catch {
    // The sign-out that asked for it goes on.
  }
}
