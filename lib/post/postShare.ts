import { useMutation } from '@tanstack/react-query'

import { chatKey, INBOX_KEY } from '@/lib/chat/inbox'
import { buildCrossPostPayload } from '@/lib/post/crossPost'
import { i18n } from '@/lib/core/i18n'
import { queryClient } from '@/lib/core/queryClient'
import { getGuestMode, useGuestMode } from '@/lib/core/session'
import { supabase } from '@/lib/core/supabase'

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

/** The sentence that goes out with the post's link. */
export function postShareText({ authorName, caption }: SharePostPayload): string {
  const author = authorName || i18n.t('common:fallbackUserName')
  return caption
    ? i18n.t('share:externalTextWithCaption', { author, caption })
    : i18n.t('share:externalText', { author })
}

export const crossPostOf = ({ imageCount, ...post }: SharePostPayload) =>
  buildCrossPostPayload({ ...post, imageCount: imageCount ?? (post.firstImagePath ? 1 : 0) })

/** What chats store as the text of a shared post, in every language. */
const SHARED_POST_BODY = '分享了一篇擺拍'

/** Sends a post into a conversation, where it shows as a card. */
export function useSendPost(postId: string) {
  const { memberUid } = useGuestMode()
  return useMutation({
    mutationFn: async (conversationId: string) => {
      if (!memberUid || getGuestMode().memberUid !== memberUid) {
        throw new Error('Member session required')
      }
      await supabase
        .from('chat_messages')
        .insert({
          conversation_id: conversationId,
          sender_id: memberUid,
          body: SHARED_POST_BODY,
          post_id: postId,
        })
        .throwOnError()
    },
    // Offline, the member may try again; nothing is sent later, unseen.
    networkMode: 'always',
    onSuccess: (_, conversationId) => {
      void queryClient.invalidateQueries({ queryKey: INBOX_KEY })
      void queryClient.invalidateQueries({ queryKey: chatKey(conversationId) })
    },
  })
}
