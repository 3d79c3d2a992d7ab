import { parseYoutube } from '@/lib/core/media/postVideos'
import { cutText } from '@/lib/core/texts/cutText'

export const APP_SCHEME = 'tandrelix'
const ANDROID_PACKAGE = 'com.tandrelix.app'
/** The screen that takes in what other apps share. */
export const SHARE_INCOMING_PATH = '/share-incoming'

/** The deep link with which the system opens the app for a share. */
const SHARE_ADDRESS = new RegExp(`^${APP_SCHEME}://expo-sharing/?(?:[?#].*)?$`, 'is')

/** Maps the deep link of an incoming share to its screen's path. Other links stay unchanged. */
export function mapSystemPath<Path>(path: Path): Path | typeof SHARE_INCOMING_PATH {
  const isShare = typeof path === 'string' && SHARE_ADDRESS.test(path.trim())
  return isShare ? SHARE_INCOMING_PATH : path
}

/** A shared item as the system delivers it. Its content comes from another app: don't trust it. */
export interface SharedItem {
  value: unknown
  shareType: string
}

/**
 * Whether a `content://` URI points to the app's own private files: another app must not be able to
 * have them published. A URI that can't be parsed counts as own.
 */
export function isOwnContentAuthority(uri: string): boolean {
  // `File` ignores tabs and line breaks in a URI.
  const written = /^content:\/\/([^/?#]*)/i.exec(uri.replace(/[\t\n\r]/g, ''))?.[1]
  if (written === undefined) return false
  try {
    const authority = decodeURIComponent(written).replace(/^.*@/s, '').toLowerCase()
    return !authority || `${authority}.`.startsWith(`${ANDROID_PACKAGE}.`)
  } catch {
    return true
  }
}

/** Returns the URI of a shared photo, or null if the photo must not be read. */
export function acceptSharedImageUri({ value }: SharedItem): string | null {
  const uri = typeof value === 'string' ? value.trim() : ''
  return /^content:\/\//i.test(uri) && !isOwnContentAuthority(uri) ? uri : null
}

/** Only URLs count as videos: any word of eleven letters could also be a video id. */
const YOUTUBE_ADDRESS =
  /^\S*(?<=^|[/.])(?:youtube\.com|youtu\.be|youtube-nocookie\.com)(?=[/:?#]|$)\S*$/i

interface SharedVideo {
  id: string
  isShort: boolean
}

export interface IncomingSharePlan {
  imageUris: string[]
  droppedImages: number
  videos: SharedVideo[]
  droppedVideos: number
  text: string
  unsupported: number
}

interface ShareLimits {
  maxImages: number
  maxVideos: number
  maxTextLength: number
}

/** Sorts what was shared into photos, videos and text for a post. */
export function planIncomingShare(
  items: readonly (SharedItem | null | undefined)[],
  { maxImages, maxVideos, maxTextLength }: ShareLimits,
): IncomingSharePlan {
  const images = new Set<string>()
  const videos = new Map<string, SharedVideo>()
  const texts = new Set<string>()
  const links: string[] = []
  let unsupported = 0

  for (const item of items) {
    if (item?.shareType === 'image') {
      const uri = acceptSharedImageUri(item)
      if (uri) images.add(uri)
      else unsupported++
    } else if (
      typeof item?.value === 'string' &&
      (item.shareType === 'url' || item.shareType === 'text')
    ) {
      const text = item.value.trim()
      const video = YOUTUBE_ADDRESS.test(text) ? parseYoutube(text) : null
      if (video) videos.set(video.id, videos.get(video.id) ?? video)
      else if (item.shareType === 'url') links.push(text)
      else if (text) texts.add(text)
    } else {
      unsupported++
    }
  }

  const entries = [...texts]
  for (const link of links) if (!entries.some((entry) => entry.includes(link))) entries.push(link)
  return {
    imageUris: [...images].slice(0, maxImages),
    droppedImages: Math.max(0, images.size - maxImages),
    videos: [...videos.values()].slice(0, maxVideos),
    droppedVideos: Math.max(0, videos.size - maxVideos),
    text: cutText(entries.join('\n'), maxTextLength),
    unsupported,
  }
}

export type ShareExit =
  'none' | 'resetToTabs' | 'dismissToTabs' | 'replace' | 'remove' | 'replaceAtSelf'

/** Decides how the share screen closes, depending on the other routes in its navigator. */
export function decideShareExit(
  routes: readonly { key: string; name: string }[],
  routeKey: string | undefined,
): ShareExit {
  const index = routes.findIndex(({ key }) => key === routeKey)
  if (index < 0) return 'none'
  const others = routes.filter((_, place) => place !== index).map(({ name }) => name)
  if (!others.length) return 'replace'
  if (others.every((name) => name === '(auth)')) return 'resetToTabs'
  const hasSignIn = others.includes('(auth)')
  if (hasSignIn && others.every((name) => name === '(auth)' || name === '(tabs)')) {
    return 'dismissToTabs'
  }
  if (index === routes.length - 1 && routes[index - 1]?.name === '(tabs)') return 'dismissToTabs'
  return index > 0 ? 'remove' : 'replaceAtSelf'
}
