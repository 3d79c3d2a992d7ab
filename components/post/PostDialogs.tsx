import { useTranslation } from 'react-i18next'

import { FullscreenImageViewer } from '@/components/core/media/FullscreenImageViewer'
import { ReportModal } from '@/components/core/ReportModal'
import { LikersModal } from '@/components/post/LikersModal'
import { PostSaleModal } from '@/components/post/PostSaleModal'
import { SharePostModal } from '@/components/post/SharePostModal'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { useGuestMode } from '@/lib/core/session/session'
import type { PostDialogState } from '@/lib/post/postDialogs'
import type { PostRecord } from '@/lib/post/postRecords'
import type { SharePostPayload } from '@/lib/post/postShare'

/** The dialogs and the photo viewer that posts open, in a list or on their own screen. */
export function PostDialogs({ dialog, close }: Pick<PostDialogState, 'dialog' | 'close'>) {
  const { t } = useTranslation()
  const { isMemberReady } = useGuestMode()
  // Most readers open no dialog, so none is mounted before the first one opens.
  const hasOpened = useShownValue(dialog) !== null
  return (
    <>
      {hasOpened && isMemberReady && (
        <>
          <LikersModal postId={dialog?.kind === 'likers' ? dialog.postId : null} onClose={close} />
          <PostSaleModal post={dialog?.kind === 'sale' ? dialog.post : null} onClose={close} />
          <ReportModal
            visible={dialog?.kind === 'report'}
            targetType={dialog?.kind === 'report' ? dialog.targetType : 'post'}
            targetId={dialog?.kind === 'report' ? dialog.targetId : ''}
            onClose={close}
          />
          <SharePostModal
            payload={
              dialog?.kind === 'share' ? sharePayload(dialog.post, t('fallbackUserName')) : null
            }
            onClose={close}
          />
        </>
      )}
      <FullscreenImageViewer
        images={dialog?.kind === 'viewer' ? dialog.media : []}
        initialIndex={dialog?.kind === 'viewer' ? dialog.index : null}
        bucket={dialog?.kind === 'viewer' ? dialog.bucket : undefined}
        onClose={close}
      />
    </>
  )
}

const sharePayload = (post: PostRecord, fallbackName: string): SharePostPayload => ({
  postId: post.id,
  authorName: post.profiles?.display_name || post.profiles?.username || fallbackName,
  caption: post.caption,
  firstImagePath: post.post_images[0]?.storage_path ?? null,
  imageCount: post.post_images.length,
  videoCount: post.post_videos.length,
  nsfw: post.is_nsfw,
})
