import { supabase } from '@/lib/core/supabase'
import type { PostRecord } from '@/lib/feed/postRecords'

type MarkTable = 'post_likes' | 'saved_posts'

const DUPLICATE = '23505'

/** Sets or removes the member's own like or save; one that exists already is as good as new. */
export async function writeOwnMark(
  table: MarkTable,
  post_id: string,
  user_id: string,
  marked: boolean,
): Promise<void> {
  const { error } = marked
    ? await supabase.from(table).insert({ post_id, user_id })
    : await supabase.from(table).delete().eq('post_id', post_id).eq('user_id', user_id)
  if (error && !(marked && error.code === DUPLICATE)) throw error
}

/** Adds the member's own likes and saves to posts that were read without them. */
export async function withOwnMarks(
  posts: readonly PostRecord[],
  memberUid: string,
  signal: AbortSignal,
): Promise<PostRecord[]> {
  if (!posts.length) return []
  const marked = async (table: MarkTable) => {
    const { data } = await supabase
      .from(table)
      .select('post_id')
      .eq('user_id', memberUid)
      .in(
        'post_id',
        posts.map((post) => post.id),
      )
      .abortSignal(signal)
      .throwOnError()
    return new Set(data.map((row) => row.post_id))
  }
  const [liked, saved] = await Promise.all([marked('post_likes'), marked('saved_posts')])
  return posts.map((post) => ({
    ...post,
    liked_by_me: liked.has(post.id),
    saved_by_me: saved.has(post.id),
  }))
}
