import { useState } from 'react'

import { pickPhoto } from '@/lib/core/images/photoPicks'

/** `pickPhoto` for a form, which must not submit while `isPicking`. */
export function useSinglePick() {
  /** Also true after the system's picker has closed: reading the photo may take long. */
  const [isPicking, setPicking] = useState(false)

  async function pick(request?: Parameters<typeof pickPhoto>[0]) {
    if (isPicking) return null
    setPicking(true)
    const photo = await pickPhoto(request)
    setPicking(false)
    return photo
  }
  return { pick, isPicking }
}
