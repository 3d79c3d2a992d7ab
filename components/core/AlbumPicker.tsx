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

/** Renders nothing itself: it opens the system's camera or photo picker. */
export function AlbumPicker({
  visible,
  max,
  onPicked,
  onClose,
  showCameraTile = true,
}: AlbumPickerProps) {
  // Picking may take long. Effect events then call the handlers of the latest render.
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
