import { StatusBar } from 'expo-status-bar'
import { useEffect, useState } from 'react'
import type { ModalProps } from 'react-native'

import { ModalWindow } from '@/components/core/ModalWindow'
import { endTap } from '@/lib/core/screens/tapOnce'

/** A full-screen dialog that is dark in both colour schemes. */
export function DarkModal({ visible = false, ...modal }: ModalProps) {
  // On Android, a dialog copies the status bar's style when it opens: set the style first.
  const [isBarLight, setBarLight] = useState(visible)
  if (!visible && isBarLight) setBarLight(false)
  useEffect(() => {
    if (!visible) return
    endTap()
    const frame = requestAnimationFrame(() => setBarLight(true))
    return () => {
      cancelAnimationFrame(frame)
      endTap()
    }
  }, [visible])
  return (
    <>
      {visible && <StatusBar style="light" />}
      <ModalWindow visible={visible && isBarLight} animationType="fade" {...modal} />
    </>
  )
}
