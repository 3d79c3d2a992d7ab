import { useMutation } from '@tanstack/react-query'

import { useSessionStore } from '@/lib/core/session'
import { ownMarkSetter } from '@/lib/post/ownMarks'
import type { PostRecord } from '@/lib/post/postRecords'

/** The post with or without the reader's like, counted once. */
function withLike(post: PostRecord, liked: boolean): PostRecord {
  if (!!post.liked_by_me === liked) return post
  const like_count = Math.max(0, post.like_count + (liked ? 1 : -1))
  return { ...post, liked_by_me: liked, like_count }
}

const setLike = ownMarkSetter('post_likes', withLike)

/** Likes a post, or takes the like back; `liked` is the state before the tap. */
export function usePostLike() {
  const memberUid = useSessionStore((state) => state.session?.user.id)
  return useMutation({
    mutationFn: ({ postId, liked }: { postId: string; liked: boolean }) =>
      setLike(postId, memberUid, !liked),
    // Offline, the write fails and the heart goes back, instead of waiting unseen.
    networkMode: 'always',
  })
}
