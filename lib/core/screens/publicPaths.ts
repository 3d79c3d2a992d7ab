export const UUID = '[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}'
const UUID_PATTERN = new RegExp(`^${UUID}$`, 'i')

const PUBLIC_PAGES = new Set([
  '/',
  '/discover',
  '/browse',
  '/browse/discover',
  '/contests',
  '/market',
])
const PUBLIC_DETAIL = new RegExp(
  `^/(?:(?:post|user|item|browse|browse/user|listings)/${UUID}|contests/${UUID}(?:/results|/entries)?)$`,
  'i',
)
const MARKET_BROWSE = /^\/market\/browse(?:\?[^#]*)?$/

export const isUuid = (text: string) => UUID_PATTERN.test(text)

/** Whether a path may be read without an account. */
export function isPublicReadPath(path: string): boolean {
  return PUBLIC_PAGES.has(path) || PUBLIC_DETAIL.test(path) || MARKET_BROWSE.test(path)
}

export function canUsePublicBrowse(platform: string, path: string, mfaRequired: boolean): boolean {
  return ['web', 'ios', 'android'].includes(platform) && !mfaRequired && isPublicReadPath(path)
}
