import * as ImagePicker from 'expo-image-picker'
import { useEffect, useRef, useState } from 'react'
import { Alert } from 'react-native'

import { pickFromAlbum, type PickedImage } from '@/lib/core/images/albumPicker'
import type { ComparableImage } from '@/lib/core/images/imageDedup'
import { usePickDedupe } from '@/lib/core/images/pickDedupe'
import { useSkippedDupToast } from '@/lib/core/images/skippedDupToast'
import { useLatestRef } from '@/lib/core/latestRef'
import { reportBackgroundFailure, userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

interface PhotoForm<Target> {
  /** How many photos the form may hold. */
  max: number
  /**
   * The form's own list as it stands; none when what the photos were for is gone meanwhile. Stored
   * photos may be in it: they take their place, and no picked one is compared with them.
   */
  current: (target: Target) => readonly ComparableImage[] | undefined
  /** Appends photos, which are new to the form and fit in. */
  add: (photos: PickedImage[], target: Target) => void
  /** For forms that crop what they add: whether a photo waits for it. */
  cropsPending?: boolean
}

/**
 * Photos for a form, from the system's picker or the camera. A form with several lists says which
 * one it means: `pick(itemKey)`. Forms don't submit while `picking`; `blockIfPicking` tells why.
 */
export function usePhotoPicks<Target = void>(form: PhotoForm<Target>) {
  const latest = useLatestRef(form)
  const { pickDedupe, picking, blockIfPicking } = usePickDedupe()
  const tellSkipped = useSkippedDupToast(!!form.cropsPending)
  // What was added to a list that the form has not drawn yet.
  const [drawnLater] = useState(() => new WeakMap<object, readonly ComparableImage[]>())
  const isOpen = useRef(false)
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const listOf = (target: Target) => {
    const list = latest.current.current(target)
    return list && [...list, ...(drawnLater.get(list) ?? [])]
  }

  /** Takes photos that came another way, a share for instance, by the same rules. */
  function take(photos: readonly PickedImage[], target: Target) {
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
    if (isOpen.current || room <= 0) return
    isOpen.current = true
    void pickFromAlbum({
      max: room,
      offersCamera: true,
      isCurrent: () => isShown.current,
      onPicked: (photos) => take(photos, target),
      onClose: () => {
        isOpen.current = false
      },
    })
  }

  return { pick, take, picking, blockIfPicking }
}

interface PhotoRequest {
  from?: 'library' | 'camera'
  /** What to tell when the system refuses access; without it, the library opens unasked. */
  permission?: { title: string; body: string }
  /** Lets the system cut it to a square. */
  square?: boolean
}

/** One photo of the member's choice, or null; failures are told here. */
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
