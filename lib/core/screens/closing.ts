import { useState } from 'react'

/**
 * For dialogs that are mounted only while they are open, and so start afresh each time. `close`
 * first plays the closing animation. Only then `onClosed` or another action runs, so that two
 * dialogs never overlap.
 *
 *     const { close, sheet } = useClosing(onClose)
 *     <Sheet {...sheet} onClose={() => close()}>
 */
export function useClosing(onClosed: () => void) {
  const [next, setNext] = useState<(() => void) | null>(null)
  return {
    close: (then: () => void = onClosed) => setNext((first) => first ?? then),
    sheet: { visible: !next, onClosed: () => next?.() },
  }
}
