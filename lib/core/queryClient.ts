import { notifyManager, QueryClient, type QueryKey } from '@tanstack/react-query'

// By default a change waits for a timer, and a tapped heart misses the frame of its tap.
notifyManager.setScheduler(queueMicrotask)

export const queryClient = new QueryClient({
  defaultOptions: { queries: { staleTime: 30_000, retry: 0 } },
})

/** Cache entries that hold lists of posts, or numbers derived from them. */
export const POST_LIST_KEYS: ReadonlySet<string> = new Set([
  'feed',
  'user-posts',
  'user-posts-all',
  'saved-posts',
  'browse-sale-posts',
  'post-shelf-items',
  'user-stats',
  'onboarding-progress',
])

export function isPostListQueryKey(key: QueryKey): boolean {
  const family = key[0]
  return typeof family === 'string' && (family.startsWith('explore') || POST_LIST_KEYS.has(family))
}

/** Refreshes every list of posts, after one was published or deleted. */
export function invalidatePostLists(cache: QueryClient = queryClient): Promise<void> {
  return cache.invalidateQueries({ predicate: (query) => isPostListQueryKey(query.queryKey) })
}
