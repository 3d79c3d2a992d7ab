import { useEffect, useRef, useState } from 'react'

import { showAlertActions } from '@/lib/core/alerts'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { pickPhoto } from '@/lib/core/images/photoPicks'
import { i18n } from '@/lib/core/texts/i18n'

/** A dialog that opens right after another one has closed may not show. */
const AFTER_DIALOG_MS = 350

/** A photo for a message, which the member sees in a preview before it is sent. */
export function usePhotoChoice() {
  const [photo, setPhoto] = useState<PickedImage | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const take = async (from: 'camera' | 'library') => {
    const picked = await pickPhoto({
      from,
      permission:
        from === 'camera'
          ? {
              title: i18n.t('chat:actions.cameraPermissionTitle'),
              body: i18n.t('chat:actions.cameraPermissionBody'),
            }
          : undefined,
    })
    if (picked) setPhoto(picked)
  }
  const pick = () =>
    showAlertActions(i18n.t('chat:actions.sendPhoto'), undefined, [
      { text: i18n.t('chat:actions.takePhoto'), onPress: () => void take('camera') },
      { text: i18n.t('chat:actions.pickFromLibrary'), onPress: () => void take('library') },
      { text: i18n.t('common:action.cancel'), style: 'cancel' },
    ])
  return {
    photo,
    pick,
    drop: () => setPhoto(null),
    pickAgain() {
      setPhoto(null)
      clearTimeout(timer.current)
      timer.current = setTimeout(pick, AFTER_DIALOG_MS)
    },
  }
}
