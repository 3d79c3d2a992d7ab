import { useState } from 'react'
import { useTranslation } from 'react-i18next'

import { showAlertActions } from '@/lib/core/alerts'
import { AnalyticsEvents, track } from '@/lib/core/analytics'
import type { PublicBucket } from '@/lib/core/images/imageAddresses'
import { carouselMedia, type CarouselMediaItem } from '@/lib/core/media/carouselMedia'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { getGuestMode, useGuestMode } from '@/lib/core/session/session'
import { isPostPinnedNow, pinMenuLabel, setPostPinned } from '@/lib/post/pinning'
import type { PostRecord } from '@/lib/post/postRecords'
import { usePublicAuthAction } from '@/lib/shell/publicAuthAction'

/** The dialog that is open over the posts; there is only one at a time. */
type PostDialog =
  | { kind: 'likers'; postId: string }
  | { kind: 'report'; targetType: 'post' | 'comment'; targetId: string }
  | { kind: 'sale' | 'share'; post: PostRecord }
  | { kind: 'viewer'; media: CarouselMediaItem[]; index: number; bucket?: PublicBucket }

/** The state of the dialogs that `PostDialogs` shows, and the card actions that open them. */
export function usePostDialogs() {
  const { t } = useTranslation(['feed', 'common'])
  const push = useGuardedPush()
  const signInFirst = usePublicAuthAction()
  const { memberUid } = useGuestMode()
  const [dialog, setDialog] = useState<PostDialog | null>(null)

  function showMenu(postId: string, isOwn: boolean) {
    const cancel = { text: t('common:action.cancel'), style: 'cancel' } as const
    if (!isOwn || !memberUid) {
      const report = () => setDialog({ kind: 'report', targetType: 'post', targetId: postId })
      showAlertActions(t('menu.title'), undefined, [
        { text: t('menu.report'), onPress: report },
        cancel,
      ])
      return
    }
    const pinned = isPostPinnedNow(memberUid, postId)
    showAlertActions(t('menu.title'), undefined, [
      {
        text: t('menu.edit'),
        onPress: () => push({ pathname: '/post/edit/[id]', params: { id: postId } }),
      },
      {
        text: pinMenuLabel(pinned),
        onPress: () => void setPostPinned(memberUid, postId, !pinned),
      },
      cancel,
    ])
  }

  return {
    dialog,
    open: setDialog,
    close: () => setDialog(null),
    actions: {
      onPressImage: (post: PostRecord, index: number) =>
        setDialog({
          kind: 'viewer',
          media: carouselMedia(post.post_images, post.post_videos),
          index,
        }),
      onOpenPostMenu: (postId: string, isOwn: boolean) =>
        signInFirst(`/post/${postId}`, () => showMenu(postId, isOwn)),
      onShowLikers: (postId: string) =>
        signInFirst(`/post/${postId}`, () => setDialog({ kind: 'likers', postId })),
      onOpenSaleModal: (post: PostRecord) =>
        signInFirst(`/post/${post.id}`, () => setDialog({ kind: 'sale', post })),
      onShare: (post: PostRecord) => {
        // After signing in, a guest lands on the post.
        if (!getGuestMode().isMemberReady) return signInFirst(`/post/${post.id}`)
        track(AnalyticsEvents.sharePressed, { surface: 'feed', kind: 'post' })
        setDialog({ kind: 'share', post })
      },
    },
  }
}

export type PostDialogState = ReturnType<typeof usePostDialogs>
