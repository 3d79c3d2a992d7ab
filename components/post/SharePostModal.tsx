import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'

import { Button } from '@/components/core/Button'
import { Sheet } from '@/components/core/Sheet'
import { ShareTargets } from '@/components/post/ShareTargets'
import { ShareToConversations } from '@/components/post/ShareToConversations'
import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { useShownValue } from '@/lib/core/screens/shownValue'
import { useGuestMode } from '@/lib/core/session/session'
import type { SharePostPayload } from '@/lib/post/postShare'

interface SharePostModalProps {
  /** The dialog is open while this is set. */
  payload: SharePostPayload | null
  onClose: () => void
}

/** Shares a post into a conversation or out of the app; for members only. */
export function SharePostModal({ payload, onClose }: SharePostModalProps) {
  const { t } = useTranslation('share')
  const { isMemberReady } = useGuestMode()
  const shown = useShownValue(payload)

  const openedId = isMemberReady ? payload?.postId : undefined
  useEffect(() => {
    if (openedId) track(AnalyticsEvents.crossPostSheetShown, { surface: 'post_detail' })
  }, [openedId])

  if (!isMemberReady) return null
  return (
    <Sheet
      scrollsItself
      visible={!!payload}
      onClose={onClose}
      title={t('title')}
      action={<Button label={t('done')} variant="ghost" onPress={onClose} className="-mr-5" />}
    >
      {shown && (
        <ShareToConversations key={shown.postId} postId={shown.postId}>
          <ShareTargets payload={shown} onLeave={onClose} />
        </ShareToConversations>
      )}
    </Sheet>
  )
}
