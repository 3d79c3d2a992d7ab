import { setStringAsync } from 'expo-clipboard'
import { Linking, Share } from 'react-native'

import { endTap } from '@/lib/core/screens/tapOnce'
import { i18n } from '@/lib/core/texts/i18n'
import { toast, type ToastType } from '@/lib/core/toast'

export type SharePlatform = 'line' | 'threads'
export type Notify = (message: string, type: ToastType) => void

const LINE_SHARE_URL = 'https://line.me/R/share'
const THREADS_INTENT_URL = 'https://www.threads.net/intent/post'

/** Puts a text on the clipboard; false when the system refuses. */
export async function copyText(text: string): Promise<boolean> {
  try {
    return await setStringAsync(text)
  } catch {
    return false
  }
}

export async function copyLink(link: string): Promise<void> {
  if (await copyText(link)) toast(i18n.t('share:linkCopied'))
}

/** Opens the system's share sheet; fails when there is none. */
export async function shareText(message: string): Promise<void> {
  // The sheet takes a moment to appear, and a double tap would open a second one under it.
  endTap()
  await Share.share({ message })
}

export const shareExternalUrl = (text: string, link: string) => shareText(`${text}\n${link}`)

export function buildPlatformShareUrl(platform: SharePlatform, text: string, link: string): string {
  return platform === 'line'
    ? `${LINE_SHARE_URL}?text=${encodeURIComponent(`${text}\n${link}`)}`
    : `${THREADS_INTENT_URL}?text=${encodeURIComponent(text)}&url=${encodeURIComponent(link)}`
}

/** Opens another platform to share there. If that fails, copies the link to the clipboard. */
export async function openPlatformShare(
  platform: SharePlatform,
  text: string,
  link: string,
  notify: Notify = toast,
): Promise<void> {
  try {
    await Linking.openURL(buildPlatformShareUrl(platform, text, link))
  } catch {
    const copied = await copyText(link)
    notify(i18n.t(copied ? 'share:platformOpenFailedCopied' : 'share:platformOpenFailed'), 'error')
  }
}
