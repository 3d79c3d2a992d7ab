import { useState } from 'react'

interface WaitingImage {
  uri: string
  width: number
  height: number
}

interface Queue<Item> {
  waiting: readonly Item[]
  total: number
  blocksSending: boolean
}

const EMPTY = { waiting: [], total: 0, blocksSending: false }

/** The images of a form that wait for their crop, one dialog after another. */
export function useCropQueue<Item extends WaitingImage = WaitingImage>() {
  const [{ waiting, total, blocksSending }, setQueue] = useState<Queue<Item>>(EMPTY)
  const current = waiting[0] ?? null
  return {
    current,
    progress: current && { index: total - waiting.length + 1, total },
    pendingCount: waiting.length,
    remainingUris: waiting.map(({ uri }) => uri),
    /** Whether the member has tried to send the form, which needs these crops first. */
    blocksSending,
    /** Replaces whatever was waiting. */
    startBatch: (items: readonly Item[], { blocksSending = false } = {}) =>
      setQueue({ waiting: items, total: items.length, blocksSending }),
    advance: () => setQueue((queue) => ({ ...queue, waiting: queue.waiting.slice(1) })),
    clear: () => setQueue(EMPTY),
  }
}
