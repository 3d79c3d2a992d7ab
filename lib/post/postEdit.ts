import { postEditKey } from '@/lib/post/postCache'
import { useIsMutating, useQuery } from '@tanstack/react-query'
import { useState } from 'react'

import { supabase } from '@/lib/core/backend/supabase'
import { postVideoUrl, type LinkedVideo } from '@/lib/core/media/postVideos'
import { usePostLabels } from '@/lib/post/postLabels'
import { storedPhoto, usePostMedia } from '@/lib/post/postMedia'
import type { PostImageRecord } from '@/lib/post/postRecords'

/** A post with everything that the edit form changes. */
export async function fetchEditedPost(id: string) {
  const { data } = await supabase
    .from('posts')
    .select(
      `id, author_id, caption, categories, scale, is_nsfw, profile_only,
      post_images(storage_path, width, height, crop, sort_order),
      post_videos(provider, video_id, sort_order, is_short),
      post_catalog_tags(catalog_items(id, name, brand, series))`,
    )
    .eq('id', id)
    .order('sort_order', { referencedTable: 'post_images' })
    .order('sort_order', { referencedTable: 'post_videos' })
    .order('sort_order', { referencedTable: 'post_catalog_tags' })
    .single()
    .throwOnError()
  return { ...data, post_images: data.post_images as PostImageRecord[] }
}

/** A post as its author finds it when the form opens. */
export type EditedPost = Awaited<ReturnType<typeof fetchEditedPost>>

/**
 * Reads the post again whenever the form opens: saving an outdated copy would undo newer changes, also
 * those of an edit that is still being sent. `post` is what the form opened with, and later reads don't
 * change it.
 */
export function useEditedPost(id: string) {
  const query = useQuery({
    queryKey: postEditKey(id),
    queryFn: () => fetchEditedPost(id),
    refetchOnMount: 'always',
  })
  const isSaving = useIsMutating({ mutationKey: postEditKey(id) }) > 0
  const isFresh = !isSaving && query.isSuccess && query.isFetchedAfterMount && !query.isStale
  const [post, setPost] = useState<EditedPost>()
  if (!post && isFresh) setPost(query.data)
  return { ...query, post }
}

export const linkedVideos = ({ post_videos }: EditedPost): LinkedVideo[] =>
  post_videos.map((video) => ({
    provider: video.provider === 'instagram' ? 'instagram' : 'youtube',
    video_id: video.video_id,
    url: postVideoUrl(video),
    is_short: video.is_short,
  }))

/** The form of a published post, filled once with what the post holds. */
export function usePostEditForm(post: EditedPost) {
  const media = usePostMedia({
    notices: 'alert',
    imgs: post.post_images.map(storedPhoto),
    vids: linkedVideos(post),
  })
  const labels = usePostLabels({
    caption: post.caption ?? '',
    cats: post.categories ?? [],
    scale: post.scale,
    tags: post.post_catalog_tags.flatMap((tag) => tag.catalog_items ?? []),
  })
  const [nsfw, setNsfw] = useState(post.is_nsfw)
  const [profileOnly, setProfileOnly] = useState(post.profile_only)
  return { media, labels, nsfw, setNsfw, profileOnly, setProfileOnly }
}

export type PostEditForm = ReturnType<typeof usePostEditForm>

interface Route {
  name: string
  params?: object
}

/** The name of the post's own screen, which is in the same stack as the form. */
const POST_DETAIL_ROUTE = 'post/[id]'

/** Where to go once the post is deleted: its own screen below the form closes as well. */
export function decideAfterDeleteFromEdit(
  routes: readonly Route[],
  index: number,
  postId: string,
): { kind: 'home' } | { kind: 'pop'; count: 1 | 2 } {
  const below = routes[index - 1]
  if (!below) return { kind: 'home' }
  const isItsDetail =
    below.name === POST_DETAIL_ROUTE &&
    !!below.params &&
    'id' in below.params &&
    below.params.id === postId
  if (!isItsDetail) return { kind: 'pop', count: 1 }
  return index > 1 ? { kind: 'pop', count: 2 } : { kind: 'home' }
}
