import { Directory, File, Paths } from 'expo-file-system'

const DAY_MS = 86_400_000

/** Deletes those files of a folder in the app's cache that are older than a day. */
function deleteOldFiles(path: string[], prefix = ''): void {
  try {
    for (const file of new Directory(Paths.cache, ...path).list()) {
      if (!(file instanceof File) || !file.name.startsWith(prefix)) continue
      if ((file.lastModified ?? Infinity) < Date.now() - DAY_MS) file.delete()
    }
  } catch {
    // The folder doesn't exist yet.
  }
}

let isDone = false

/**
 * Deletes the photo files that earlier runs of the app left behind: the picker and the image editor
 * never delete theirs, and each pick is a copy of the whole photo. Called before the first photo of
 * a run is picked, while no form holds one. Saved drafts have copies of their own.
 */
export function deleteOldPhotoFiles(): void {
  if (isDone) return
  isDone = true
  deleteOldFiles(['ImagePicker'])
  deleteOldFiles(['ImageManipulator'])
  deleteOldFiles([], 'shared_')
}

/** Leaves those files for the next run, since a form from an earlier one shows some of them again. */
export const keepOldPhotoFiles = () => void (isDone = true)
