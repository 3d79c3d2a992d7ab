import { parseInstagramReel, reelUrl } from '@/lib/core/media/instagramReels'
import { parseUrl } from '@/lib/core/parseUrl'
import { settings } from '@/lib/core/settings'

/** Host names without `www.`. Short links have a host of their own, below. */
const YOUTUBE_HOSTS = new Set([
  'youtube.com',
  'm.youtube.com',
  'music.youtube.com',
  'youtube-nocookie.com',
])
const YOUTUBE_SHORT_LINK_HOST = 'youtu.be'

const YOUTUBE_ID = /^[\w-]{11}$/

/** Identifies a video. Without a provider, it is a YouTube video. */
export interface StoredVideo {
  provider?: string | null
  video_id: string
}

/** A video parsed from a link, ready to be published. */
export interface LinkedVideo {
  provider: 'youtube' | 'instagram'
  video_id: string
  url: string
  /** Whether it is a short vertical video. */
  is_short: boolean
}

interface YoutubeVideo {
  id: string
  isShort: boolean
}

/** Reads a pasted link, with or without its scheme, or a bare id. */
export function parseYoutube(text: string | null | undefined): YoutubeVideo | null {
  const link = text?.trim()
  if (!link) return null
  if (YOUTUBE_ID.test(link)) return { id: link, isShort: false }
  const url = parseUrl(/^https?:\/\//.test(link) ? link : `https://${link}`)
  if (!url) return null

  const host = url.hostname.toLowerCase().replace(/^www\./, '')
  if (host === YOUTUBE_SHORT_LINK_HOST) return video(url.pathname.split('/')[1])
  if (!YOUTUBE_HOSTS.has(host)) return null
  const short = /\/shorts\/([\w-]{11})/.exec(url.pathname)?.[1]
  if (short) return { id: short, isShort: true }
  return (
    video(url.searchParams.get('v')) ??
    video(/\/(?:embed|live|v)\/([\w-]{11})/.exec(url.pathname)?.[1])
  )
}

const video = (id: string | null | undefined): YoutubeVideo | null =>
  id && YOUTUBE_ID.test(id) ? { id, isShort: false } : null

export const parseYoutubeId = (text: string | null | undefined): string | null =>
  parseYoutube(text)?.id ?? null

export const youtubeThumb = (id: string) => `https://i.ytimg.com/vi/${id}/hqdefault.jpg`
export const youtubeWatchUrl = (id: string) => `https://www.youtube.com/watch?v=${id}`
export const youtubeShortUrl = (id: string) => `https://www.youtube.com/shorts/${id}`
/** Returns the URL of the page that plays a short in portrait format. */
export const youtubeShortEmbedUrl = (id: string) => `${settings.shortPlayerUrl}?v=${id}`

/** The video that a pasted link names; null for anything else. */
export function parsePostVideo(text: string | null | undefined): LinkedVideo | null {
  const youtube = parseYoutube(text)
  if (youtube) {
    const { id, isShort } = youtube
    return { provider: 'youtube', video_id: id, url: youtubeWatchUrl(id), is_short: isShort }
  }
  const reel = typeof text === 'string' ? parseInstagramReel(text) : null
  return reel && { provider: 'instagram', video_id: reel.shortcode, url: reel.url, is_short: true }
}

/** Two videos with the same key are the same video. */
export const postVideoKey = ({ provider, video_id }: StoredVideo): string =>
  `${provider ?? 'youtube'}:${video_id}`

/** Returns the URL of a stored video; empty if its record is invalid. */
export function postVideoUrl({ provider, video_id }: StoredVideo): string {
  if (provider === 'instagram') {
    const reel = parseInstagramReel(reelUrl(video_id))
    return reel?.shortcode === video_id ? reel.url : ''
  }
  const isYoutube = (provider ?? 'youtube') === 'youtube' && YOUTUBE_ID.test(video_id)
  return isYoutube ? youtubeWatchUrl(video_id) : ''
}
