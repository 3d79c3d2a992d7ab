import { useState } from 'react'

interface WaitingImage {
  uri: string
  width: number
  height: number
}

/** The images of a form that wait for their crop, one dialog after another. */
export function useCropQueue<Item extends WaitingImage = WaitingImage>() {
  const [{ waiting, total }, setQueue] = useState<{ waiting: readonly Item[]; total: number }>({
    waiting: [],
    total: 0,
  })
  const current = waiting[0] ?? null
  return {
    current,
    progress: current && { index: total - waiting.length + 1, total },
    pendingCount: waiting.length,
    remainingUris: waiting.map(({ uri }) => uri),
    /** Replaces whatever was waiting. */
    startBatch: (items: readonly Item[]) => setQueue({ waiting: items, total: items.length }),
    advance: () => setQueue((queue) => ({ ...queue, waiting: queue.waiting.slice(1) })),
    clear: () => setQueue({ waiting: [], total: 0 }),
  }
}
