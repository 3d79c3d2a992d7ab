import AsyncStorage from '@react-native-async-storage/async-storage'
import { Image } from 'expo-image'
import { useEffect } from 'react'

import { useSessionStore } from '@/lib/core/session/session'
import { withTimeout } from '@/lib/core/withTimeout'

export const IMAGE_CACHE_OWNER_KEY = 'image-cache-owner:v1'
const DISK_CLEAR_LIMIT_MS = 15_000

/** Empties the picture caches; false when the pictures on disk may still be there. */
export async function clearImageCaches(): Promise<boolean> {
  const clearing = withTimeout(Image.clearDiskCache(), DISK_CLEAR_LIMIT_MS, () => false)
  const cleared = await clearing.catch(() => false)
  Image.clearMemoryCache().catch(() => {})
  return cleared !== false
}

async function reconcile(newOwner: string | undefined, previousHint: string | undefined) {
  const stored = await AsyncStorage.getItem(IMAGE_CACHE_OWNER_KEY).catch(() => null)
  const previousOwner = stored ?? previousHint
  // If clearing fails, the caches keep their owner, so that the next change tries again.
  if (previousOwner && previousOwner !== newOwner && !(await clearImageCaches())) return
  if (newOwner === (stored ?? undefined)) return
  await (
    newOwner
      ? AsyncStorage.setItem(IMAGE_CACHE_OWNER_KEY, newOwner)
      : AsyncStorage.removeItem(IMAGE_CACHE_OWNER_KEY)
  ).catch(() => {})
}

let steps: Promise<void> = Promise.resolve()

/** Sets the owner of the image caches and clears those of the previous one. Calls run in order. */
export function reconcileImageCacheOwner(newOwner?: string, previousHint?: string): Promise<void> {
  steps = steps.then(() => reconcile(newOwner, previousHint))
  return steps
}

let unbind: (() => void) | undefined

/** Watches the session, so that nobody sees cached pictures of the previous member. */
export function bindImageCacheOwner(): () => void {
  if (unbind) return unbind
  const { loading, session } = useSessionStore.getState()
  if (!loading && session) void reconcileImageCacheOwner(session.user.id)

  const stopWatching = useSessionStore.subscribe((state, previous) => {
    if (state.loading) return
    const owner = state.session?.user.id
    const previousOwner = previous.loading ? undefined : previous.session?.user.id
    // A start without a session clears nothing: the same member may sign in again.
    if (owner === previousOwner) return
    void reconcileImageCacheOwner(owner, previousOwner)
  })
  unbind = () => {
    stopWatching()
    unbind = undefined
  }
  return unbind
}

/**
 * For the app's root. Doesn't stop watching when the root unmounts: after a change of the font size,
 * Android mounts a new root before it unmounts the old one.
 */
export function useImageCacheOwner(): void {
  useEffect(() => void bindImageCacheOwner(), [])
}
