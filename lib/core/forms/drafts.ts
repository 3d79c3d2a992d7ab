import AsyncStorage from '@react-native-async-storage/async-storage'

import { inOrder } from '@/lib/core/inOrder'

/** The forms that keep a draft. A member can save one of each. */
export type DraftKind = 'post' | 'listing' | 'group_order'

/** Where a draft is stored: the one that its member saved, or an open form (`useBackgroundDraft`). */
export type DraftPlace = DraftKind | `${DraftKind}:${string}`

/** The saved content of a form, and when it was saved (in ms). */
export interface DraftRecord<Data = unknown> {
  savedAt: number
  data: Data
}

/** The unsent text of a conversation. */
export interface ChatDraft {
  text: string
  /** The part of the text that was sent but may not have arrived, and the key it was sent with. */
  sending?: { sendKey: string; text: string }
}

/** The id of the member that a draft belongs to, or `anon` if nobody is signed in. */
export type DraftOwner = string

const ownerPrefix = (owner: DraftOwner) => `draft:v1:${owner}:`

export const draftKey = (place: DraftPlace, owner: DraftOwner) => `${ownerPrefix(owner)}${place}`
const chatDraftKey = (uid: string, conversationId: string) =>
  `${ownerPrefix(uid)}chat:${conversationId}`

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null

/**
 * Whether a stored value has the structure and the types of an example. Parts of it may be missing,
 * and null in the example allows any value.
 */
export function hasShapeOf(value: unknown, example: unknown): boolean {
  if (value === undefined || example === null) return true
  if (Array.isArray(example)) {
    return Array.isArray(value) && value.every((entry) => hasShapeOf(entry, example[0] ?? null))
  }
  if (!isRecord(example)) return typeof value === typeof example
  return (
    isRecord(value) &&
    !Array.isArray(value) &&
    Object.entries(example).every(([name, part]) => hasShapeOf(value[name], part))
  )
}

export async function saveDraft<Data>(
  place: DraftPlace,
  owner: DraftOwner,
  data: Data,
): Promise<DraftRecord<Data>> {
  const record = { savedAt: Date.now(), data }
  await AsyncStorage.setItem(draftKey(place, owner), JSON.stringify(record))
  return record
}

/**
 * Returns the stored draft, or null. Its data may come from an older version of the form. A draft
 * that can't be read counts as missing or, if `strict`, makes the call fail.
 */
export async function loadDraft<Data>(
  place: DraftPlace,
  owner: DraftOwner,
  strict = false,
): Promise<DraftRecord<Data> | null> {
  try {
    const text = await AsyncStorage.getItem(draftKey(place, owner))
    if (text === null) return null
    const record: unknown = JSON.parse(text)
    if (isRecord(record) && typeof record.savedAt === 'number') {
      return record as unknown as DraftRecord<Data>
    }
    throw new Error('invalid draft metadata')
  } catch (error) {
    if (strict) throw error
    return null
  }
}

export const clearDraft = (place: DraftPlace, owner: DraftOwner): Promise<void> =>
  AsyncStorage.removeItem(draftKey(place, owner))

/** Returns the places where open forms were kept, the newest first. */
export async function backgroundPlaces(kind: DraftKind, owner: DraftOwner): Promise<DraftPlace[]> {
  const keys = await AsyncStorage.getAllKeys()
  const prefix = draftKey(`${kind}:`, owner)
  const own = keys.filter((key) => key.startsWith(prefix)).sort()
  return own.reverse().map((key) => `${kind}:${key.slice(prefix.length)}` as const)
}

/**
 * Runs a task that reads a member's post draft and then writes it. Such tasks run one after
 * another, so that none overwrites the changes of another.
 */
export const withPostDraftWrite = <Result>(
  owner: DraftOwner,
  task: () => Promise<Result>,
): Promise<Result> => inOrder(draftKey('post', owner), task)

/** Returns all drafts on this device as one text, in which the names of their photos stand. */
export async function loadDraftTexts(): Promise<string> {
  const keys = await AsyncStorage.getAllKeys()
  return String(await AsyncStorage.multiGet(keys.filter((key) => key.startsWith('draft:'))))
}

/** Deletes a member's drafts from this device, but not the copies of photos. Never fails. */
export async function clearAllDrafts(owner: DraftOwner): Promise<void> {
  try {
    const keys = await AsyncStorage.getAllKeys()
    const drafts = keys.filter((key) => key.startsWith(ownerPrefix(owner)))
    if (drafts.length > 0) await AsyncStorage.multiRemove(drafts)
  } catch {
    // A failure must not stop the sign-out that called this.
  }
}

/** Keeps the unsent text of a conversation; blank text removes it. */
export async function saveChatDraft(
  uid: string,
  conversationId: string,
  draft: ChatDraft,
): Promise<void> {
  if (!draft.text.trim()) return clearChatDraft(uid, conversationId)
  const record = { savedAt: Date.now(), ...draft }
  await AsyncStorage.setItem(chatDraftKey(uid, conversationId), JSON.stringify(record))
}

export async function loadChatDraft(
  uid: string,
  conversationId: string,
): Promise<ChatDraft | null> {
  try {
    const text = await AsyncStorage.getItem(chatDraftKey(uid, conversationId))
    const record: unknown = text && JSON.parse(text)
    return isRecord(record) && typeof record.text === 'string'
      ? (record as unknown as ChatDraft)
      : null
  } catch {
    return null
  }
}

export const clearChatDraft = (uid: string, conversationId: string): Promise<void> =>
  AsyncStorage.removeItem(chatDraftKey(uid, conversationId))
