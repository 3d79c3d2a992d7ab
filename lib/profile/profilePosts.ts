import { useInfiniteQuery, useMutation, useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import { showFailure } from '@/lib/core/alerts'
import {
  fetchPublicWebPinnedPosts,
  fetchPublicWebPosts,
  type PublicCursor,
} from '@/lib/core/backend/publicReads'
import { supabase } from '@/lib/core/backend/supabase'
import { rowsAfter } from '@/lib/core/lists/keyset'
import { uniqueById } from '@/lib/core/lists/uniqueById'
import { useReader } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { saveOwnOrder } from '@/lib/post/pinning'
import { postLists } from '@/lib/post/postCache'
import type { PostCover } from '@/lib/post/postRecords'
import { postCover } from '@/lib/post/savedPosts'

/** A post on its author's profile. */
export interface ProfilePostItem extends PostCover {
  id: string
  caption: string | null
  createdAt: string
  /** Its place among the pinned posts; null if it isn't pinned. */
  sortIndex: number | null
}

type PostRow = Parameters<typeof postCover>[0] & { created_at: string }

const profilePost = (post: PostRow, sortIndex: number | null): ProfilePostItem => ({
  ...postCover(post),
  createdAt: post.created_at,
  sortIndex,
})

// For members -------------------------------------------------------------------------------------

const PAGE_SIZE = 30

/** Pinned posts in their order, then the others, the newest first. */
const ownRows = (userId: string) =>
  supabase
    .from('posts')
    .select(
      'id, caption, is_nsfw, sort_index, created_at, post_images(storage_path, width, height, crop)',
    )
    .eq('author_id', userId)
    .eq('status', 'active')
    .order('sort_index', { nullsFirst: false })
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .order('sort_order', { referencedTable: 'post_images' })
    .limit(1, { referencedTable: 'post_images' })

/** The place of the last post of a page. */
interface PostPlace {
  sortIndex: number | null
  createdAt: string
  id: string
}

/** The filter for the posts that follow a place, in the order of `ownRows`. */
function postsAfter({ sortIndex, createdAt, id }: PostPlace): string {
  const older = rowsAfter([createdAt, id], 'created_at', 'id', 'lt')
  if (sortIndex === null) return `and(sort_index.is.null,or(${older}))`
  return `sort_index.gt.${sortIndex},and(sort_index.eq.${sortIndex},or(${older})),sort_index.is.null`
}

export interface PostsPage {
  posts: ProfilePostItem[]
  nextCursor: PostPlace | PublicCursor
}

export async function fetchMemberPosts(
  userId: string,
  cursor: PostPlace | null,
  size = PAGE_SIZE,
): Promise<PostsPage> {
  let rows = ownRows(userId).limit(size)
  if (cursor) rows = rows.or(postsAfter(cursor))
  const { data } = await rows.throwOnError()
  const posts = data.map((post) => profilePost(post, post.sort_index))
  return { posts, nextCursor: posts.length < size ? null : posts.at(-1) }
}

// For guests --------------------------------------------------------------------------------------

async function fetchGuestPosts(userId: string, cursor: PublicCursor): Promise<PostsPage> {
  const [pinned, page] = await Promise.all([
    cursor ? [] : fetchPublicWebPinnedPosts<PostRow>(userId),
    fetchPublicWebPosts<PostRow>({ author: userId }, cursor),
  ])
  return {
    posts: [
      ...pinned.map((post, place) => profilePost(post, place)),
      ...page.items.map((post) => profilePost(post, null)),
    ],
    nextCursor: page.next_cursor ?? null,
  }
}

const publicPostsKey = (userId: string) => ['public-web', 'profile-posts', userId]

/** The posts of a member's profile, the pinned ones first. */
export function useProfilePosts(userId: string) {
  const reader = useReader()
  const isGuest = !!reader && !reader.uid
  const queryKey = isGuest ? publicPostsKey(userId) : postLists.ofMember(userId)
  const query = useInfiniteQuery({
    queryKey,
    queryFn: ({ pageParam }) =>
      isGuest
        ? fetchGuestPosts(userId, pageParam)
        : fetchMemberPosts(userId, pageParam as PostPlace | null),
    initialPageParam: null as PostsPage['nextCursor'],
    getNextPageParam: (page) => page.nextCursor,
    // The pages for guests contain the pinned posts once more, among the others.
    select: ({ pages }) => uniqueById(pages.flatMap(({ posts }) => posts)),
    enabled: !!reader,
  })
  return { query, queryKey }
}

// Reordering the pinned posts ---------------------------------------------------------------------

const REORDER_MAX = 500

/**
 * The member's first `REORDER_MAX` posts, for the dialog that reorders them. They are read again at
 * each opening: saving the order of an outdated list would unpin what was pinned since.
 */
export function useReordering(memberUid: string) {
  const [openings, setOpenings] = useState(0)
  const [isOpen, setOpen] = useState(false)
  const query = useQuery({
    queryKey: postLists.allOfMember(memberUid, openings),
    queryFn: async () => (await fetchMemberPosts(memberUid, null, REORDER_MAX)).posts,
    enabled: isOpen,
    staleTime: Infinity,
    gcTime: 0,
  })
  const { mutate, isPending } = useMutation({
    mutationFn: (ids: string[]) => saveOwnOrder(memberUid, ids),
    onSuccess: () => setOpen(false),
    onError: (error) => showFailure(i18n.t('profile:err.reorderSaveFailed'), error),
  })
  return {
    isOpen,
    query,
    open() {
      setOpenings((count) => count + 1)
      setOpen(true)
    },
    close: () => setOpen(false),
    save: mutate,
    isSaving: isPending,
  }
}
