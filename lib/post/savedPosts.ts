import { useInfiniteQuery } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import type { CropFractions } from '@/lib/core/images/crop'
import { keyset, type Cursor } from '@/lib/core/lists/keyset'
import { postLists } from '@/lib/post/postCache'
import type { PostCover } from '@/lib/post/postRecords'

const PAGES = keyset('created_at', 'post_id', 30)

type SavedPost = PostCover & Pick<CoveredPost, 'id' | 'caption'>

async function fetchSavedPosts(uid: string, cursor: Cursor | null, signal: AbortSignal) {
  const rows = supabase
    .from('saved_posts')
    .select(
      `post_id, created_at,
      posts!inner(id, caption, status, is_nsfw, post_images(storage_path, width, height, crop))`,
    )
    .eq('user_id', uid)
    .eq('posts.status', 'active')
  const { data } = await PAGES.page(rows, cursor)
    .order('sort_order', { referencedTable: 'posts.post_images' })
    .limit(1, { referencedTable: 'posts.post_images' })
    .abortSignal(signal)
    .throwOnError()
  return {
    posts: data.map(({ posts }) => postCover(posts)),
    next: PAGES.next(data),
  }
}

interface CoveredPost {
  id: string
  caption: string | null
  is_nsfw: boolean
  post_images: readonly {
    storage_path: string
    width: number | null
    height: number | null
    crop: unknown
  }[]
}

/** Returns what a grid shows of a post: its first picture. */
export function postCover({ id, caption, is_nsfw, post_images }: CoveredPost): SavedPost {
  const image = post_images[0]
  return {
    id,
    caption,
    thumb: image?.storage_path ?? null,
    crop: (image?.crop as CropFractions | null | undefined) ?? null,
    width: image?.width,
    height: image?.height,
    isNsfw: is_nsfw,
  }
}

/** The posts that a member saved, the latest saved first. */
export function useSavedPosts(uid: string) {
  const queryKey = postLists.saved(uid)
  const query = useInfiniteQuery({
    queryKey,
    queryFn: ({ pageParam, signal }) => fetchSavedPosts(uid, pageParam, signal),
    initialPageParam: null as Cursor | null,
    getNextPageParam: ({ next }) => next,
    select: ({ pages }) => pages.flatMap(({ posts }) => posts),
  })
  return { query, queryKey }
}
