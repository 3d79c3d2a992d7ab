import { useState } from 'react'

/**
 * For dialogs that are mounted while they are open, and so begin afresh each time. `close` lets one
 * slide away first; only then its owner hears of it, or another action runs, so that no two meet.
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
