import { getInfoAsync } from 'expo-file-system/legacy'

/** Returns a hash of a local file's content, to recognise duplicates. Null if it can't be read. */
export async function hashImageContent(uri: string): Promise<string | null> {
  if (!/^(?:file|content):\/\//i.test(uri)) return null
  try {
    // The module's newer API hashes on the JavaScript thread and would freeze the app.
    const file = await getInfoAsync(uri, { md5: true })
    return file.exists && file.md5 ? `md5:${file.md5}` : null
  } catch {
    return null
  }
}
