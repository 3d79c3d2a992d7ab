import type { SupabaseClient } from '@supabase/supabase-js'
import { randomUUID } from 'expo-crypto'

import type { ComposeFormData } from '@/lib/compose/composeForm'
import type { Database } from '@/lib/core/backend/database.types'
import type { CatalogTag } from '@/lib/core/categories/catalogSearch'
import { sameAuthSession } from '@/lib/core/session/authSession'
import { useSessionStore } from '@/lib/core/session/session'
import { CAPTION_MAX, CATALOG_TAGS_MAX } from '@/lib/post/postLabels'

/** An item of a member's own collection that a post is made from. */
export interface CollectionComposeSource {
  ownerId: string
  collectionId: string
  name: string
}

export interface CollectionHandoffValue extends CollectionComposeSource {
  /** The approved catalog item that it belongs to; null when there is none. */
  catalog: CatalogTag | null
}

const LIFETIME_MS = 5 * 60_000
const MAX_TOKENS = 20

/** Oldest first; in memory only. */
const tokens = new Map<string, { value: CollectionHandoffValue; expiresAt: number }>()
let epoch = 0

useSessionStore.subscribe((next, previous) => {
  if (sameAuthSession(next.session, previous.session)) return
  epoch++
  tokens.clear()
})

/** Increases with every sign-in and sign-out. */
export const collectionComposeEpoch = () => epoch

/** Whether the member is signed in, without a break since the given epoch. */
export const isCollectionComposeSession = (ownerId: string | undefined, since: number): boolean =>
  since === epoch && !!ownerId && useSessionStore.getState().session?.user.id === ownerId

/** Keeps an item for the compose screen. Returns its token for the route's `collectionHandoff`. */
export function queueCollectionCompose(value: CollectionHandoffValue): string {
  if (!value.collectionId || !isCollectionComposeSession(value.ownerId, epoch)) {
    throw new Error('collection compose owner mismatch')
  }
  const now = Date.now()
  for (const [token, { expiresAt }] of tokens) {
    if (expiresAt <= now || tokens.size >= MAX_TOKENS) tokens.delete(token)
  }
  const token = randomUUID()
  tokens.set(token, { value, expiresAt: now + LIFETIME_MS })
  return token
}

/** Returns the item behind a token: only once, and only to its owner. */
export function consumeCollectionCompose(
  token: string,
  ownerId: string,
): CollectionHandoffValue | null {
  const entry = tokens.get(token)
  if (entry?.value.ownerId !== ownerId) return null
  tokens.delete(token)
  return Date.now() < entry.expiresAt ? entry.value : null
}

export class CollectionComposeSourceUnavailableError extends Error {
  override name = 'CollectionComposeSourceUnavailableError'
  readonly code = 'COLLECTION_SOURCE_UNAVAILABLE'
  constructor() {
    super('collection compose source unavailable')
  }
}

/** Whether a post failed because its collection item is gone, as the app or the backend found. */
export function isCollectionComposeSourceUnavailable(error: unknown): boolean {
  if (error instanceof CollectionComposeSourceUnavailableError) return true
  const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown }
  return code === '42501' && message === 'collection-source-missing'
}

/** Reads an item again; fails when it is no longer the member's. */
export async function verifyCollectionComposeSource(
  { ownerId, collectionId, name }: CollectionComposeSource,
  client: SupabaseClient<Database>,
): Promise<CollectionHandoffValue> {
  const { data: item } = await client
    .from('collection_items')
    .select('id, catalog_items(id, name, brand, series, status)')
    .match({ id: collectionId, user_id: ownerId })
    .maybeSingle()
    .throwOnError()
  if (!item) throw new CollectionComposeSourceUnavailableError()
  const source = { ownerId, collectionId, name }
  if (item.catalog_items?.status !== 'approved') return { ...source, catalog: null }
  const { id, name: title, brand, series } = item.catalog_items
  return { ...source, catalog: { id, name: title, brand, series } }
}

type MergeRefusal = 'tagLimit' | 'captionLimit'

/**
 * Links a form to a collection item: adds its tag if the catalog has the item, else its name to the
 * caption. When there is no room for that, only the reason is returned.
 */
export function mergeCollectionComposeFields<
  Form extends Pick<ComposeFormData, 'caption' | 'tags'>,
>(form: Form, { catalog, ...source }: CollectionHandoffValue) {
  let { caption, tags } = form
  if (catalog && !tags.some(({ id }) => id === catalog.id)) {
    if (tags.length >= CATALOG_TAGS_MAX) return 'tagLimit' satisfies MergeRefusal
    tags = [...tags, catalog]
  }
  const name = source.name.trim()
  const isNamed = caption.split('\n').some((line) => line.trim() === name)
  if (!catalog && name && !isNamed) {
    caption = caption ? `${caption}\n\n${name}` : name
    if (caption.length > CAPTION_MAX) return 'captionLimit' satisfies MergeRefusal
  }
  return { ...form, caption, tags, collectionSource: source }
}

/** Returns a draft's collection item; null unless both the draft and the item are the member's. */
export function draftCollectionComposeSource(
  draft: { ownerId?: unknown; collectionSource?: unknown },
  ownerId: string,
): CollectionComposeSource | null {
  const source = draft.collectionSource as Partial<CollectionComposeSource> | null | undefined
  if (draft.ownerId !== ownerId || source?.ownerId !== ownerId) return null
  const isWhole = typeof source.collectionId === 'string' && typeof source.name === 'string'
  return isWhole ? (source as CollectionComposeSource) : null
}
