import { queryClient } from '@/lib/core/queryClient'
import type { FeedData, PostRecord } from '@/lib/feed/postRecords'

type Pages = Pick<FeedData, 'pages' | 'pageParams'>
type Change = (post: PostRecord) => PostRecord

/** Applies a change to every post of a cached feed. */
export function mapFeedPages<Data extends Pages>(
  data: Data | undefined,
  change: Change,
): Data | undefined {
  return data && { ...data, pages: data.pages.map((page) => page.map(change)) }
}

/**
 * Changes one post wherever it is cached as a card or a detail. All other posts stay the same
 * objects, so that only the cards of this one draw again.
 */
export function patchCachedPost(postId: string, change: Change): void {
  const changeThis: Change = (post) => (post.id === postId ? change(post) : post)
  queryClient.setQueriesData<Pages>({ queryKey: ['feed'] }, (data) =>
    mapFeedPages(data, changeThis),
  )
  queryClient.setQueriesData<PostRecord>(
    { queryKey: ['post', postId] },
    (post) => post && change(post),
  )
}
