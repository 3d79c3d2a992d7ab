import { hasCredentials, isSecure } from '@/lib/cabinet/page/addresses'
import { parseUrl } from '@/lib/core/parseUrl'
import { settings } from '@/lib/core/settings'

const page = parseUrl(settings.cabinetLabUrl)

/** The designer page's origin; null if none is configured or its address isn't secure. */
export const CABINET_LAB_ORIGIN = page && isSecure(page) ? page.origin : null

/** The page for an app that doesn't sync. */
export const CABINET_LAB_EMBED_URL = `${CABINET_LAB_ORIGIN}/?embed=app`

export function isAllowedLabNavigation(address: string): boolean {
  if (address === 'about:blank') return true
  const url = parseUrl(address)
  return (
    url !== null &&
    !hasCredentials(url) &&
    url.protocol === page?.protocol &&
    url.hostname === page.hostname
  )
}
