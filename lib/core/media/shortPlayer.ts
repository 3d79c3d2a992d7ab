import { Linking } from 'react-native'

import { settings } from '@/lib/core/settings'

const playerPage = settings.shortPlayerUrl ? new URL(settings.shortPlayerUrl) : null

/** The origins of the page that plays shorts, and of the player inside it. */
export const SHORT_PLAYER_ORIGINS = [
  ...(playerPage ? [playerPage.origin] : []),
  'https://*.youtube.com',
  'https://*.youtube-nocookie.com',
]

interface LoadRequest {
  url: string
  isTopFrame?: boolean
}

/** Keeps the player on its page; links that lead elsewhere open outside the app. */
export function shouldLoadShortEmbed({ url, isTopFrame }: LoadRequest): boolean {
  if (isTopFrame === false) return true
  try {
    if (new URL(url).host === playerPage?.host) return true
  } catch {
    return false
  }
  if (/^https?:/i.test(url)) void Linking.openURL(url).catch(() => {})
  return false
}
