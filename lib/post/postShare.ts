import { useMutation } from '@tanstack/react-query'

import { sendCard } from '@/lib/chat/directMessages'
import { SHARED_POST_BODY } from '@/lib/chat/messages'
import { useGuestMode } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { buildCrossPostPayload } from '@/lib/post/crossPost'

/** What the share sheet needs to know of a post. */
export interface SharePostPayload {
  postId: string
  authorName: string
  caption: string | null
  /** In the bucket `post-images`. */
  firstImagePath: string | null
  imageCount?: number
  videoCount: number
  nsfw: boolean
}

/** The text that is shared together with the post's link. */
export function postShareText({ authorName, caption }: SharePostPayload): string {
  const author = authorName || i18n.t('common:fallbackUserName')
  return caption
    ? i18n.t('share:externalTextWithCaption', { author, caption })
    : i18n.t('share:externalText', { author })
}

export const crossPostOf = ({ imageCount, ...post }: SharePostPayload) =>
  buildCrossPostPayload({ ...post, imageCount: imageCount ?? (post.firstImagePath ? 1 : 0) })

/** Sends a post into a conversation, where it shows as a card. */
export function useSendPost(postId: string) {
  const { memberUid } = useGuestMode()
  return useMutation({
    mutationFn: (conversationId: string) =>
      sendCard(conversationId, memberUid, { body: SHARED_POST_BODY, post_id: postId }),
  })
}
