import { Directory, File, Paths } from 'expo-file-system'
import * as ImagePicker from 'expo-image-picker'
import { useRef, useState } from 'react'
import { Alert } from 'react-native'

import { pickFromAlbum, type PickedImage } from '@/lib/core/images/albumPicker'
import type { ComparableImage } from '@/lib/core/images/imageDedup'
import { measureImage } from '@/lib/core/images/imageUpload'
import { deleteOldPhotoFiles } from '@/lib/core/images/oldPhotoFiles'
import { usePickDedupe } from '@/lib/core/images/pickDedupe'
import { useSkippedDupToast } from '@/lib/core/images/skippedDupToast'
import { useIsMounted } from '@/lib/core/isMounted'
import { useLatestRef } from '@/lib/core/latestRef'
import { reportBackgroundFailure, userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

interface PhotoForm<Target> {
  /** How many photos the form may hold; with several lists, each of them. */
  max: number
  /**
   * Returns the form's current photos; undefined if the item that they belong to was removed
   * meanwhile. The list may contain uploaded photos: they count towards `max`, but picked photos
   * aren't compared with them.
   */
  current: (target: Target) => readonly ComparableImage[] | undefined
  /** Appends photos. They are new to the list and don't exceed `max`. */
  add: (photos: PickedImage[], target: Target) => void
  /** For forms that crop the photos they add: whether one is still waiting for that. */
  cropsPending?: boolean
}

/**
 * A photo that the camera is taking for a form. If Android ends the app meanwhile, the picker never
 * returns it, not even through `getPendingResultAsync`. But the camera still saves it in the file
 * that the picker has created for it, so the form's draft remembers that file.
 */
export interface PendingShot<Target = void> {
  target: Target
  /** All files of the picker that were still empty: which one is for the photo is unknown. */
  files: string[]
}

/**
 * Adds photos to a form, from the system's picker or the camera. A form with several lists names
 * one of them: `pick(itemKey)`. Forms must not submit while `picking`; `blockIfPicking` tells why.
 */
export function usePhotoPicks<Target = void>(form: PhotoForm<Target>) {
  const latest = useLatestRef(form)
  const { pickDedupe, picking, blockIfPicking } = usePickDedupe()
  const tellSkipped = useSkippedDupToast(!!form.cropsPending)
  // For each list: the photos that were added to it but that the form hasn't rendered yet.
  const [drawnLater] = useState(() => new WeakMap<object, readonly ComparableImage[]>())
  /** The list that the system's picker or the camera is open for. */
  const openFor = useRef<{ target: Target }>(null)
  /** Also true after the system's picker has closed: reading the photos may take long. */
  const [isWaiting, setWaiting] = useState(false)
  const isShown = useIsMounted()

  const listOf = (target: Target) => {
    const list = latest.current.current(target)
    return list && [...list, ...(drawnLater.get(list) ?? [])]
  }

  /** Adds photos from another source, for instance a share, by the same rules. */
  function addPhotos(photos: readonly PickedImage[], target: Target) {
    pickDedupe(
      photos,
      () => listOf(target) ?? [],
      ({ fresh, skipped }) => {
        const { current, add, max, cropsPending } = latest.current
        const list = current(target)
        if (!list) return
        const later = drawnLater.get(list) ?? []
        const fitting = fresh.slice(0, Math.max(0, max - list.length - later.length))
        tellSkipped(skipped, cropsPending !== undefined && fitting.length > 0)
        if (!fitting.length) return
        drawnLater.set(list, [...later, ...fitting])
        add(fitting, target)
      },
    )
  }

  function pick(target: Target) {
    const room = latest.current.max - (listOf(target)?.length ?? latest.current.max)
    if (openFor.current || room <= 0) return
    openFor.current = { target }
    void pickFromAlbum({
      max: room,
      offersCamera: true,
      isCurrent: isShown,
      onSourceChosen: () => setWaiting(true),
      onPicked: (photos) => addPhotos(photos, target),
      onClose: () => {
        openFor.current = null
        setWaiting(false)
      },
    })
  }

  /** Takes one photo, for forms with a separate camera button. Returns null if there is none. */
  async function takePhoto(target: Target) {
    if (openFor.current) return null
    openFor.current = { target }
    setWaiting(true)
    const photo = await pickPhoto({ from: 'camera' })
    openFor.current = null
    setWaiting(false)
    return photo
  }

  /** For the photo library, the picker has no empty file, except one that an ended run left behind. */
  function pendingShot(): PendingShot<Target> | undefined {
    if (!openFor.current) return undefined
    try {
      const empty = new Directory(Paths.cache, 'ImagePicker').list().filter((file) => !file.size)
      return empty.length ? { ...openFor.current, files: empty.map(({ uri }) => uri) } : undefined
    } catch {
      return undefined // Before the first photo, there is no such folder, and none in a browser.
    }
  }

  /** Adds a photo that was pending when the app ended, if the member took it. */
  async function addShot({ target, files }: PendingShot<Target>) {
    const uri = files.find((file) => new File(file).size)
    const size = uri && (await measureImage(uri).catch(() => null))
    if (size) addPhotos([{ uri, ...size }], target)
  }

  return {
    pick,
    takePhoto,
    addPhotos,
    pendingShot,
    addShot,
    picking: picking || isWaiting,
    blockIfPicking: () => blockIfPicking(!!openFor.current),
  }
}

/** `pickPhoto` for a form that holds a single photo. It must not submit while `isPicking`. */
export function useSinglePhotoPick() {
  /** Also true after the system's picker has closed: reading the photo may take long. */
  const [isPicking, setPicking] = useState(false)

  async function pick(request?: PhotoRequest) {
    if (isPicking) return null
    setPicking(true)
    const photo = await pickPhoto(request)
    setPicking(false)
    return photo
  }
  return { pick, isPicking }
}

interface PhotoRequest {
  from?: 'library' | 'camera'
  /** What to show if access is denied. Without it, the library opens without asking for access. */
  permission?: { title: string; body: string }
  /** Lets the member crop the photo to a square, in the system's editor. */
  square?: boolean
}

/** Lets the member choose one photo. Returns null if there is none. Shows failures itself. */
export async function pickPhoto({
  from = 'library',
  permission,
  square = false,
}: PhotoRequest = {}): Promise<PickedImage | null> {
  const options = {
    mediaTypes: ['images'],
    quality: 1,
    ...(square && { allowsEditing: true, aspect: [1, 1] }),
  } satisfies ImagePicker.ImagePickerOptions
  deleteOldPhotoFiles()
  try {
    if (from === 'camera' || permission) {
      const { granted } = await (from === 'camera'
        ? ImagePicker.requestCameraPermissionsAsync()
        : ImagePicker.requestMediaLibraryPermissionsAsync())
      if (!granted) {
        Alert.alert(
          permission?.title ?? i18n.t('compose:permission.cameraTitle'),
          permission?.body ?? i18n.t('compose:permission.cameraBody'),
        )
        return null
      }
    }
    const { assets } = await (from === 'camera'
      ? ImagePicker.launchCameraAsync(options)
      : ImagePicker.launchImageLibraryAsync(options))
    return assets?.[0] ?? null
  } catch (error) {
    reportBackgroundFailure(error, `pickPhoto failed: ${from}`)
    Alert.alert(
      i18n.t('compose:album.openFailed'),
      userMessage(error, i18n.t('common:error.tryLater')),
    )
    return null
  }
}
