import { QueryClient } from '@tanstack/react-query'

import { invalidatePostLists } from '@/lib/post/postCache'

test('every list of posts becomes stale, and every key that begins with "explore"', async () => {
  const cache = new QueryClient()
  const lists = [
    ['feed', 'following', 'mei'],
    ['explore'],
    ['explore-groups'],
    ['user-stats', 'mei'],
    ['item-showcase', '1'],
    ['collection-posts', 'mei', '1'],
  ]
  const others = [['post', '1'], ['user-profile', 'mei'], [7], ['feeds'], ['feature-flags']]
  for (const key of [...lists, ...others]) cache.setQueryData(key, 'cached')

  await invalidatePostLists(cache)

  const stale = cache
    .getQueryCache()
    .getAll()
    .filter((query) => query.state.isInvalidated)
  expect(stale.map((query) => query.queryKey)).toEqual(lists)
  cache.clear()
})
