import { Directory, File, Paths } from 'expo-file-system'

import { loadDraftTexts } from '@/lib/core/forms/drafts'

const DAY_MS = 86_400_000

/** Deletes those files of a folder in the app's cache that are older than a day and in no draft. */
function deleteOldFiles(drafts: string, path: string[], prefix = ''): void {
  try {
    for (const file of new Directory(Paths.cache, ...path).list()) {
      if (!(file instanceof File) || !file.name.startsWith(prefix)) continue
      if (drafts.includes(file.name)) continue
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
 * a run is picked, while no form holds one. Those of a form that was open when the app ended stay
 * (see `useBackgroundDraft`).
 */
export function deleteOldPhotoFiles(): void {
  if (isDone) return
  isDone = true
  void loadDraftTexts().then(
    (drafts) => {
      deleteOldFiles(drafts, ['ImagePicker'])
      deleteOldFiles(drafts, ['ImageManipulator'])
      deleteOldFiles(drafts, [], 'shared_')
    },
    () => {}, // The next run deletes them.
  )
}

/** Leaves those files for the next run, since a form from an earlier one shows some of them again. */
export const keepOldPhotoFiles = () => void (isDone = true)
