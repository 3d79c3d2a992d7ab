import { File, Paths } from 'expo-file-system'
import * as Sharing from 'expo-sharing'
import { Linking } from 'react-native'

import { postShareUrl } from '@/lib/core/addresses'
import { AnalyticsEvents, track } from '@/lib/core/analytics'
import { publicUrl } from '@/lib/core/images/imageAddresses'
import {
  copyText,
  openPlatformShare,
  shareExternalUrl,
  type Notify,
} from '@/lib/core/screens/shareLinks'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'
import { withTimeout } from '@/lib/core/withTimeout'

export const CROSS_POST_ACTION_TIMEOUT_MS = 10_000
const THREADS_TEXT_MAX = 500
const INSTAGRAM_APP_URL = 'instagram://app'

export type CrossPostTarget =
  'threads' | 'facebook' | 'facebookPhoto' | 'instagram' | 'line' | 'copy'
/** Where an action began. */
export type CrossPostSurface = 'post_publish' | 'post_publish_auto' | 'post_detail'

const TARGETS = {
  threads: { platform: 'threads', method: 'intent' },
  facebook: { platform: 'facebook', method: 'sheet' },
  facebookPhoto: { platform: 'facebook', method: 'sheet' },
  instagram: { platform: 'instagram', method: 'sheet' },
  line: { platform: 'line', method: 'intent' },
  copy: { platform: 'copy', method: 'copy' },
} as const satisfies Record<CrossPostTarget, object>

type CrossPostPlatform = (typeof TARGETS)[CrossPostTarget]['platform']

export interface CrossPostPayload {
  postId: string
  caption: string
  imageCount: number
  /** In the bucket `post-images`. */
  firstImagePath: string | null
  videoOnly: boolean
  nsfw: boolean
}

interface PublishedPost {
  postId: string
  caption?: string | null
  imageCount: number
  firstImagePath?: string | null
  videoCount?: number
  nsfw?: boolean | null
}

export const buildCrossPostPayload = (post: PublishedPost): CrossPostPayload => ({
  postId: post.postId,
  caption: post.caption?.trim() ?? '',
  imageCount: post.imageCount,
  firstImagePath: post.firstImagePath || null,
  videoOnly: post.imageCount === 0 && (post.videoCount ?? 0) > 0,
  nsfw: !!post.nsfw,
})

interface CrossPostEnv {
  os: string
  /** Whether the native module for sharing files is available. */
  hasShareModule: boolean
}

/** The platforms that a post can be shared to. */
export function crossPostTargets(payload: CrossPostPayload, env: CrossPostEnv): CrossPostTarget[] {
  if (payload.nsfw) return ['line', 'copy']
  const hasPhoto = !!payload.firstImagePath && payload.imageCount > 0 && !payload.videoOnly
  const sharesPhotos = hasPhoto && (env.os === 'android' || env.os === 'ios')
  const targets: CrossPostTarget[] = ['threads', 'facebook']
  if (sharesPhotos && (env.hasShareModule || env.os === 'ios')) targets.push('facebookPhoto')
  if (sharesPhotos) targets.push('instagram')
  return [...targets, 'line', 'copy']
}

function hasShareModule(): boolean {
  try {
    return typeof Sharing.shareAsync === 'function'
  } catch {
    // `expo-sharing` is loaded on first use, which throws in a build without its native module.
    return false
  }
}

export const getCrossPostEnv = (): CrossPostEnv => ({
  os: 'android',
  hasShareModule: hasShareModule(),
})

export const getCrossPostTargets = (payload: CrossPostPayload) =>
  crossPostTargets(payload, getCrossPostEnv())

export const crossPostUrl = (postId: string, platform: CrossPostPlatform) =>
  `${postShareUrl(postId)}?src=${platform}`

/** Returns the caption, cut to fit into a Threads post together with the link. */
export function buildThreadsText(caption: string, url: string): string {
  const room = THREADS_TEXT_MAX - url.length - 1
  if (room <= 0) return ''
  const characters = Array.from(caption.trim())
  if (characters.length <= room) return characters.join('')
  return `${characters.slice(0, room - 1).join('')}…`
}

export const buildClipboardText = (caption: string, url: string) =>
  [caption.trim(), url].filter(Boolean).join('\n\n')

interface Action {
  payload: CrossPostPayload
  url: string
  notify: Notify
  /** Whether the action has timed out. It must not show anything then. */
  isAbandoned: () => boolean
}

async function downloadFirstPhoto({ postId, firstImagePath }: CrossPostPayload) {
  if (!firstImagePath) return null
  try {
    const file = new File(Paths.cache, `cross-post-${postId}.jpg`)
    const url = publicUrl('post-images', firstImagePath)
    return await File.downloadFileAsync(url, file, { idempotent: true })
  } catch {
    return null
  }
}

async function sharePhoto({ payload, notify, isAbandoned }: Action): Promise<void> {
  const photo = await downloadFirstPhoto(payload)
  if (isAbandoned()) return
  if (!photo) notify(i18n.t('share:crossPostPhotoDownloadFailed'), 'error')
  else if (hasShareModule()) {
    await Sharing.shareAsync(photo.uri, { mimeType: 'image/jpeg', UTI: 'public.jpeg' })
  }
}

/** Copies caption and link to the clipboard, since the other app may not take over both. */
async function copyForPaste({ payload, url, notify }: Action, platform: string): Promise<void> {
  if (await copyText(buildClipboardText(payload.caption, url))) {
    notify(i18n.t('share:crossPostCopiedGoPaste', { platform }), 'success')
  } else {
    notify(i18n.t('share:crossPostCopyFailed'), 'info')
  }
}

const STEPS: Record<CrossPostTarget, (action: Action) => Promise<void>> = {
  async copy({ payload, url, notify }) {
    const copied = await copyText(buildClipboardText(payload.caption, url))
    if (copied) notify(i18n.t('share:crossPostCopied'), 'success')
    else notify(i18n.t('share:crossPostCopyFailed'), 'info')
  },
  async threads(action) {
    const { payload, url, notify, isAbandoned } = action
    await copyForPaste(action, 'Threads')
    if (isAbandoned()) return
    await openPlatformShare('threads', buildThreadsText(payload.caption, url), url, notify)
  },
  line: ({ payload, url, notify }) => openPlatformShare('line', payload.caption, url, notify),
  async facebook(action) {
    await copyForPaste(action, 'Facebook')
    if (!action.isAbandoned()) await shareExternalUrl(action.payload.caption, action.url)
  },
  async facebookPhoto(action) {
    await copyForPaste(action, 'Facebook')
    if (!action.isAbandoned()) await sharePhoto(action)
  },
  async instagram(action) {
    await copyForPaste(action, 'Instagram')
    if (action.isAbandoned()) return
    if (hasShareModule()) await sharePhoto(action)
    else {
      await Linking.openURL(INSTAGRAM_APP_URL).catch(() =>
        action.notify(i18n.t('share:crossPostInstagramOpenFailed'), 'error'),
      )
    }
  },
}

let busy = false

/**
 * Shares a post to another platform. The whole app runs one such action at a time: returns false
 * while another one is running. An action that hangs is abandoned, so that the next one can start.
 */
export async function runCrossPostAction(
  target: CrossPostTarget,
  payload: CrossPostPayload,
  surface: CrossPostSurface,
  { notify = toast }: { notify?: Notify } = {},
): Promise<boolean> {
  if (busy) return false
  busy = true
  let abandoned = false
  const { platform, method } = TARGETS[target]
  try {
    track(AnalyticsEvents.crossPostPressed, { platform, surface, method })
    const url = crossPostUrl(payload.postId, platform)
    const steps = STEPS[target]({ payload, url, notify, isAbandoned: () => abandoned })
    await withTimeout(steps, CROSS_POST_ACTION_TIMEOUT_MS, () => {
      abandoned = true
    })
  } catch (error) {
    console.warn('[crossPost] 分享動作失敗', error)
  } finally {
    busy = false
  }
  return true
}
