import { useMutation } from '@tanstack/react-query'

import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session'
import { ownMarkSetter } from '@/lib/post/ownMarks'

const setSave = ownMarkSetter('saved_posts', (post, saved) =>
  !!post.saved_by_me === saved ? post : { ...post, saved_by_me: saved },
)

/** Saves a post, or removes it from the saved ones; `saved` is the state before the tap. */
export function usePostSave() {
  const memberUid = useSessionStore((state) => state.session?.user.id)
  return useMutation({
    mutationFn: ({ postId, saved }: { postId: string; saved: boolean }) =>
      setSave(postId, memberUid, !saved),
    onSuccess: () => void queryClient.invalidateQueries({ queryKey: ['saved-posts'] }),
    networkMode: 'always',
  })
}
