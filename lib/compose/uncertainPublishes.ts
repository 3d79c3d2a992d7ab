import AsyncStorage from '@react-native-async-storage/async-storage'

import { draftKey } from '@/lib/core/forms/drafts'
import { inOrder } from '@/lib/core/inOrder'

/** More attempts than this are not remembered; the oldest go first. */
export const MAX_POST_PUBLISH_UNCERTAINTIES = 50

const FINGERPRINT = /^[0-9a-f]{64}$/
const isFingerprint = (value: unknown): value is string =>
  typeof value === 'string' && FINGERPRINT.test(value)

const known = new Map<string, Set<string>>()

/**
 * What a member has published since the app started, or may have, by fingerprint. All their forms share
 * it: what one has published may still stand in another.
 */
export function knownPublishes(uid = ''): Set<string> {
  if (!known.has(uid)) known.set(uid, new Set())
  return known.get(uid)!
}

const uncertaintyKey = (uid: string) => `${draftKey('post', uid)}-uncertain`

const write = (uid: string, fingerprints: readonly string[]) =>
  AsyncStorage.setItem(
    uncertaintyKey(uid),
    JSON.stringify(fingerprints.slice(-MAX_POST_PUBLISH_UNCERTAINTIES)),
  )

/** The posts, by fingerprint, of which nobody knows whether they were published; oldest first. */
export async function loadPostPublishUncertainties(uid: string): Promise<string[]> {
  const text = await AsyncStorage.getItem(uncertaintyKey(uid))
  if (text === null) return []
  const list: unknown = JSON.parse(text)
  if (Array.isArray(list) && list.every(isFingerprint)) return list
  throw new Error('post uncertainty metadata unavailable')
}

/** Changes the list, one change after another; `isCurrent` drops those of a member who left. */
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

/** For a post that was certainly not published, or that the member has seen published. */
export const forgetPostPublishUncertainty = (
  uid: string,
  fingerprint: string,
  isCurrent: () => boolean,
): Promise<void> =>
  change(uid, isCurrent, (list) => list.filter((remembered) => remembered !== fingerprint))

/** Writes a list that can't be read anew, with what is still good of it; true when it had to. */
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
