import type { QueryClient, QueryKey } from '@tanstack/react-query'

import { mapRecords, type Fields } from '@/lib/core/records'
import type { ProfileRecord } from '@/lib/core/session/session'

/** The fields of the profile form. Cached data of other screens has copies of them. */
const PROFILE_FIELDS = ['avatar_url', 'display_name', 'bio', 'city', 'main_categories'] as const
export type ProfileFields = Pick<ProfileRecord, (typeof PROFILE_FIELDS)[number]>
/** The new values of these fields, and the member whom they belong to. */
export type ProfilePatch = Pick<ProfileRecord, 'id' | 'username'> & ProfileFields

/** The first parts of query keys whose data may contain members. */
// prettier-ignore
const FAMILIES = new Set<unknown>([
  'user-profile', 'feed', 'guest-feed', 'post', 'saved-posts', 'comments',
  'explore-posts', 'explore-sale-posts', 'explore-users', 'sub-profiles-list',
  'suggested-follows', 'follows-list', 'block-list', 'lb-page', 'reviews-list',
  'conversation', 'group', 'group-join-requests', 'group-order', 'group-order-joins',
  'group-order-events', 'group-order-invitees', 'listing', 'wanted', 'auction',
  'auction-bids', 'auction-bids-all',
])
// prettier-ignore
const PUBLIC_FAMILIES = new Set<unknown>([
  'profile', 'posts', 'author-posts', 'profile-posts', 'post-detail', 'detail', 'comments',
  'users', 'users-pages',
])

export const isProfileCacheKey = ([family, part]: QueryKey): boolean =>
  family === 'public-web' ? PUBLIC_FAMILIES.has(part) : FAMILIES.has(family)

function isCopyOf(profile: ProfilePatch, record: Fields): boolean {
  const isOurs = record.id ? record.id === profile.id : record.username === profile.username
  return isOurs && (record.avatar_url === null || typeof record.avatar_url === 'string')
}

const isField = (name: string): name is keyof ProfileFields =>
  (PROFILE_FIELDS as readonly string[]).includes(name)

/** Updates every copy of the member in a value. */
export const patchProfileReferences = <Value>(value: Value, profile: ProfilePatch): Value =>
  mapRecords(value, (record) =>
    isCopyOf(profile, record)
      ? Object.fromEntries(
          Object.entries(record).map(([name, old]) => [name, isField(name) ? profile[name] : old]),
        )
      : record,
  )

/**
 * Updates the cached copies of a changed profile at once, without a refetch. `isCurrent` tells
 * whether the member who changed it is still signed in.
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
  // Reads that are running may still return the old profile.
  await Promise.all(entries.map(({ queryKey }) => cache.cancelQueries({ queryKey, exact: true })))
  if (!isCurrent()) return
  for (const { queryKey, state } of entries) {
    cache.setQueryData(queryKey, (data: unknown) => patchProfileReferences(data, profile))
    // After a cancelled first read, the screen has nothing to show: fetch it again.
    const refetchType = state.data === undefined ? 'active' : 'none'
    void cache.invalidateQueries({ queryKey, exact: true, refetchType })
  }
}
