import { create } from 'zustand'

import { supabase } from '@/lib/core/backend/supabase'
import { whenAppIsInFront } from '@/lib/core/screens/foreground'
import { useSessionStore } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { withTimeout } from '@/lib/core/withTimeout'
import type { CrossPostPayload } from '@/lib/post/crossPost'
import { openCrossPostSheet } from '@/lib/post/crossPostSheet'
import type { BadgeSummary } from '@/lib/profile/badges'

/** A post's first photo: the file that was picked, and the uploaded one. */
export interface CelebrationThumb {
  uri: string
  fallbackUri: string | null
}

export interface PostCelebration {
  kind: 'post'
  title: string
  subtitle: string | null
  thumb: CelebrationThumb | null
  crossPost: CrossPostPayload | null
}

export interface BadgeCelebration {
  kind: 'badge'
  /** The newest first. */
  badges: readonly BadgeSummary[]
  onDismiss: () => void
}

export type Celebration = (PostCelebration | BadgeCelebration) & { id: number }

/** What there is to celebrate; the first one shows, the others wait for their turn. */
export const useCelebrations = create<{ queue: readonly Celebration[] }>(() => ({ queue: [] }))

let celebrated = 0

export function celebrate(item: PostCelebration | BadgeCelebration): void {
  const added = { ...item, id: ++celebrated }
  useCelebrations.setState(({ queue }) => ({ queue: [...queue, added] }))
}

/** Ends the celebration that is shown. A call with another id does nothing. */
export function finishCelebration(id: number): void {
  const [shown, ...waiting] = useCelebrations.getState().queue
  if (shown?.id !== id) return
  useCelebrations.setState({ queue: waiting })
  if (shown.kind === 'badge') shown.onDismiss()
}

export const resetCelebrations = (): void => useCelebrations.setState({ queue: [] })

const SHARE_SHEET_DELAY_MS = 400
const FIRST_POST_QUERY_TIMEOUT_MS = 2000

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

/** Whether the member has exactly one post. Also false when the query fails or takes too long. */
async function fetchIsFirstPost(userId: string): Promise<boolean> {
  const counted = supabase
    .from('posts')
    .select('id', { count: 'exact', head: true })
    .eq('author_id', userId)
    .then(({ count }) => count === 1)
  return withTimeout(counted, FIRST_POST_QUERY_TIMEOUT_MS, () => false)
}

interface PublishedPost {
  thumb: CelebrationThumb | null
  crossPost: CrossPostPayload
  /** The member wants to share every post to other platforms. */
  openShareInstead: boolean
}

/** Celebrates a new post, or opens the sheet for sharing it instead. Never fails. */
export async function celebratePostSuccess(userId: string, post: PublishedPost): Promise<void> {
  const { thumb, crossPost, openShareInstead } = post
  const isStillHere = () => useSessionStore.getState().session?.user.id === userId
  if (openShareInstead) {
    await wait(SHARE_SHEET_DELAY_MS)
    if (isStillHere()) openCrossPostSheet(crossPost, 'post_publish_auto')
    return
  }
  const isFirst = await fetchIsFirstPost(userId)
  // The celebration disappears by itself, and would be gone before the member is back.
  await whenAppIsInFront()
  if (!isStillHere()) return
  celebrate({
    kind: 'post',
    title: i18n.t(`feed:celebrate.post.${isFirst ? 'firstTitle' : 'normalTitle'}`),
    subtitle: isFirst ? i18n.t('feed:celebrate.post.firstSubtitle') : null,
    thumb,
    crossPost,
  })
}
