import { getInfoAsync } from 'expo-file-system/legacy'

/** Tells whether two local files hold the same image; null when the file cannot be read. */
export async function hashImageContent(uri: string): Promise<string | null> {
  if (!/^(?:file|content):\/\//i.test(uri)) return null
  try {
    // The newer interface of the module hashes on the script thread and would halt the app.
    const file = await getInfoAsync(uri, { md5: true })
    return file.exists && file.md5 ? `md5:${file.md5}` : null
  } catch {
    return null
  }
}
