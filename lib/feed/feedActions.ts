import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { useOpenDiscover } from '@/lib/feed/discoverEntry'
import { usePostLike, usePostSave } from '@/lib/post/ownMarks'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

/** The actions of a card in the home feed that need no dialog: opening screens, likes and saves. */
export function useFeedActions() {
  const push = useGuardedPush()
  const signInFirst = usePublicAuthAction()
  const openDiscover = useOpenDiscover()
  const { mutate: like, isPending, variables } = usePostLike()
  const { mutate: save } = usePostSave()

  return {
    likePendingId: isPending ? variables.postId : undefined,
    actions: {
      onOpenDetail: (id: string) => void push({ pathname: '/post/[id]', params: { id } }),
      onOpenComment: (id: string) =>
        void push({ pathname: '/post/[id]', params: { id, focus: '1' } }),
      onOpenAuthor: (id: string) => void push({ pathname: '/user/[id]', params: { id } }),
      onLike: (postId: string, liked: boolean) =>
        signInFirst(`/post/${postId}`, () => like({ postId, liked }), 'like'),
      onSave: (postId: string, saved: boolean) =>
        signInFirst(`/post/${postId}`, () => save({ postId, saved }), 'save'),
      onOpenCategory: (category: string) => {
        if (openDiscover({ category })) {
          track(AnalyticsEvents.categoryChipPressed, { source: 'feed' })
        }
      },
      onOpenScale: (scale: string) => void openDiscover({ scale }),
      onOpenTag: (tag: string) => void openDiscover({ tag }),
    },
  }
}
