import { create } from 'zustand'

export const SHARE_HANDOFF_TTL_MS = 30 * 60_000

/** What another app shared, made ready for the compose screen. */
export interface ShareHandoffValue {
  images: { uri: string; width: number; height: number }[]
  videos: { id: string; isShort: boolean }[]
  text: string
  droppedImages: number
  droppedVideos: number
  failedImages: number
  unsupported: number
}

interface PendingShare {
  id: string
  ownerId: string
  value: ShareHandoffValue
  expiresAt: number
}

const usePendingShare = create<{ pending: PendingShare | null }>(() => ({ pending: null }))

let queued = 0

/** Keeps a share for the compose screen of its member, in place of an earlier one. */
export function queueShareHandoff(
  ownerId: string,
  value: ShareHandoffValue,
  now = Date.now(),
): string {
  if (!ownerId) throw new Error('share handoff owner missing')
  const id = `share-${++queued}`
  const expiresAt = now + SHARE_HANDOFF_TTL_MS
  usePendingShare.setState({ pending: { id, ownerId, value, expiresAt } })
  return id
}

/** Takes the share out; one that is too old or another member's is dropped. */
export function consumeShareHandoff(
  ownerId: string | undefined,
  now = Date.now(),
): ShareHandoffValue | null {
  const { pending } = usePendingShare.getState()
  if (!pending) return null
  clearShareHandoff()
  return pending.ownerId === ownerId && now < pending.expiresAt ? pending.value : null
}

export function clearShareHandoff(): void {
  if (usePendingShare.getState().pending) usePendingShare.setState({ pending: null })
}

export const useShareHandoffId = () => usePendingShare((state) => state.pending?.id ?? null)
