import { useEffect, useEffectEvent } from 'react'

import { pickFromAlbum, type PickedImage } from '@/lib/core/images/albumPicker'

interface AlbumPickerProps {
  visible: boolean
  /** How many photos may be chosen. */
  max: number
  onPicked: (images: PickedImage[]) => void
  /** Called at the end, whether photos were chosen or not. */
  onClose: () => void
  /** False goes straight to the library. */
  showCameraTile?: boolean
}

/** Draws nothing: each time it opens, the system's camera or photo picker does the work. */
export function AlbumPicker({
  visible,
  max,
  onPicked,
  onClose,
  showCameraTile = true,
}: AlbumPickerProps) {
  // A long pick ends with the handlers of the latest render, not of the one that opened it.
  const pass = useEffectEvent(onPicked)
  const close = useEffectEvent(onClose)
  const offersCamera = useEffectEvent(() => showCameraTile)

  useEffect(() => {
    if (!visible) return
    let current = true
    void pickFromAlbum({
      max,
      offersCamera: offersCamera(),
      isCurrent: () => current,
      onPicked: (images) => pass(images),
      onClose: () => close(),
    })
    return () => {
      current = false
    }
  }, [visible, max])

  return null
}
