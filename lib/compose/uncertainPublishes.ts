import AsyncStorage from '@react-native-async-storage/async-storage'

import { draftKey } from '@/lib/core/forms/drafts'
import { inOrder } from '@/lib/core/inOrder'

/** How many attempts are remembered at most. Beyond that, the oldest are dropped. */
export const MAX_POST_PUBLISH_UNCERTAINTIES = 50

const FINGERPRINT = /^[0-9a-f]{64}$/
const isFingerprint = (value: unknown): value is string =>
  typeof value === 'string' && FINGERPRINT.test(value)

const known = new Map<string, Set<string>>()

/**
 * The fingerprints of posts that a member has published, or may have, since the app started. Those
 * that were stored before are added once they are read. All forms of the member share the set: what
 * one has published may still be in another.
 */
export function knownPublishes(uid = ''): Set<string> {
  if (!known.has(uid)) known.set(uid, new Set())
  return known.get(uid)!
}

/** The fingerprints of the posts that are being sent right now, perhaps from forms closed since. */
export const postsInFlight = new Set<string>()

const uncertaintyKey = (uid: string) => `${draftKey('post', uid)}-uncertain`

const write = (uid: string, fingerprints: readonly string[]) =>
  AsyncStorage.setItem(
    uncertaintyKey(uid),
    JSON.stringify(fingerprints.slice(-MAX_POST_PUBLISH_UNCERTAINTIES)),
  )

/** Reads the fingerprints of posts that may have been published; the oldest first. */
export async function loadPostPublishUncertainties(uid: string): Promise<string[]> {
  const text = await AsyncStorage.getItem(uncertaintyKey(uid))
  if (text === null) return []
  const list: unknown = JSON.parse(text)
  if (Array.isArray(list) && list.every(isFingerprint)) return list
  throw new Error('post uncertainty metadata unavailable')
}

/** Changes the stored list, one change at a time. Writes nothing once `isCurrent` returns false. */
const change = (
  uid: string,
  isCurrent: () => boolean,
  next: (list: readonly string[]) => readonly string[],
): Promise<void> =>
  inOrder(uncertaintyKey(uid), async () => {
    if (!isCurrent()) return
    const list = await loadPostPublishUncertainties(uid)
    const changed = next(list)
    if (isCurrent() && changed.length !== list.length) await write(uid, changed)
  })

export const rememberPostPublishUncertainty = (
  uid: string,
  fingerprint: string,
  isCurrent: () => boolean,
): Promise<void> =>
  change(uid, isCurrent, (list) => (list.includes(fingerprint) ? list : [...list, fingerprint]))

/** Removes a fingerprint: its post certainly failed, or is no longer in any draft or form. */
export const forgetPostPublishUncertainty = (
  uid: string,
  fingerprint: string,
  isCurrent: () => boolean,
): Promise<void> =>
  change(uid, isCurrent, (list) => list.filter((remembered) => remembered !== fingerprint))

/** Rewrites a damaged list with its valid entries and the given ones. Returns whether it had to. */
export const repairPostPublishUncertainties = (
  uid: string,
  fingerprints: readonly string[],
  isCurrent: () => boolean,
): Promise<boolean> =>
  inOrder(uncertaintyKey(uid), async () => {
    if (!isCurrent()) return false
    const text = await AsyncStorage.getItem(uncertaintyKey(uid)).catch(() => null)
    if (text === null) return false
    const list = parsed(text)
    const isWhole = Array.isArray(list) && list.every(isFingerprint)
    if (isWhole || !isCurrent()) return false
    const good = [...(Array.isArray(list) ? list : []), ...fingerprints].filter(isFingerprint)
    await write(uid, [...new Set(good)])
    return true
  })

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
