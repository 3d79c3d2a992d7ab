import type { QueryClient, QueryKey } from '@tanstack/react-query'

import type { ProfileRecord } from '@/lib/core/session/session'

/** What members change of their profile, and what other screens hold copies of. */
const PROFILE_FIELDS = ['avatar_url', 'display_name', 'bio', 'city', 'main_categories'] as const
export type ProfileFields = Pick<ProfileRecord, (typeof PROFILE_FIELDS)[number]>
/** The fields to write, of the member whom `id` and `username` name. */
export type ProfilePatch = Pick<ProfileRecord, 'id' | 'username'> & ProfileFields

/** Cache entries that may hold members: all that begin with such a name. */
const FAMILIES = new Set<unknown>([
  ...['user-profile', 'feed', 'guest-feed', 'post', 'saved-posts', 'comments'],
  ...['explore-posts', 'explore-sale-posts', 'explore-users', 'sub-profiles-list'],
  ...['suggested-follows', 'follows-list', 'block-list', 'lb-page', 'reviews-list'],
  ...['conversation', 'group', 'group-join-requests', 'group-order', 'group-order-joins'],
  ...['group-order-events', 'group-order-invitees', 'listing', 'wanted', 'auction'],
  ...['auction-bids', 'auction-bids-all'],
])
const PUBLIC_FAMILIES = new Set<unknown>([
  ...['profile', 'posts', 'author-posts', 'profile-posts', 'post-detail', 'detail', 'comments'],
  ...['users', 'users-pages'],
])

export const isProfileCacheKey = ([family, part]: QueryKey): boolean =>
  family === 'public-web' ? PUBLIC_FAMILIES.has(part) : FAMILIES.has(family)

type Fields = Record<string, unknown>

const isPlainRecord = (value: object): value is Fields =>
  [Object.prototype, null].includes(Object.getPrototypeOf(value))

function isCopyOf(profile: ProfilePatch, record: Fields): boolean {
  const isOurs = record.id ? record.id === profile.id : record.username === profile.username
  return isOurs && (record.avatar_url === null || typeof record.avatar_url === 'string')
}

const isField = (name: string): name is keyof ProfileFields =>
  (PROFILE_FIELDS as readonly string[]).includes(name)

/**
 * The value with every copy of the member up to date. What holds no copy stays the same object, so
 * that only the rows of this member draw again.
 */
export function patchProfileReferences<Value>(value: Value, profile: ProfilePatch): Value {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) {
    const patched = value.map((item: unknown) => patchProfileReferences(item, profile))
    return patched.some((item, index) => item !== value[index]) ? (patched as Value) : value
  }
  if (!isPlainRecord(value)) return value
  const isCopy = isCopyOf(profile, value)
  const changes = Object.entries(value)
    .map(([name, old]) => {
      const next = isCopy && isField(name) ? profile[name] : patchProfileReferences(old, profile)
      return [name, old, next] as const
    })
    .filter(([, old, next]) => old !== next)
    .map(([name, , next]) => [name, next])
  return changes.length ? { ...value, ...Object.fromEntries(changes) } : value
}

/**
 * Shows a changed profile in all that was read before, at once and without reading anything again.
 * `isCurrent` tells whether the member who changed it is still the one who is signed in.
 */
export async function syncProfileCaches(
  cache: QueryClient,
  profile: ProfilePatch,
  isCurrent: () => boolean,
): Promise<void> {
  const isOwn = ([family, id]: QueryKey) => family === 'user-profile' && id === profile.id
  const entries = cache.getQueryCache().findAll({
    predicate: ({ queryKey, state }) =>
      isProfileCacheKey(queryKey) &&
      (isOwn(queryKey) || patchProfileReferences(state.data, profile) !== state.data),
  })
  // What is on its way now may still be the old profile.
  await Promise.all(entries.map(({ queryKey }) => cache.cancelQueries({ queryKey, exact: true })))
  if (!isCurrent()) return
  for (const { queryKey, state } of entries) {
    cache.setQueryData(queryKey, (data: unknown) => patchProfileReferences(data, profile))
    // A first read that was stopped has left a screen with nothing to show.
    const refetchType = state.data === undefined ? 'active' : 'none'
    void cache.invalidateQueries({ queryKey, exact: true, refetchType })
  }
}
