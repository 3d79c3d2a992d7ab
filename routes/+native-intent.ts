import { mapSystemPath, SHARE_INCOMING_PATH } from '@/lib/compose/incomingShare'
import { isOAuthReturn } from '@/lib/shell/oauth'
import { setReturnTo } from '@/lib/shell/returnPath'

/** The router asks it where an address leads that opens the app from outside. */
export function redirectSystemPath({ path }: { path: string }): string {
  // The sign-in screen takes this one; an empty answer leaves the router where it is.
  if (isOAuthReturn(path)) return ''
  const target = mapSystemPath(path)
  // Whoever has to sign in first still gets to what they shared.
  if (target === SHARE_INCOMING_PATH) setReturnTo(target)
  return target
}
