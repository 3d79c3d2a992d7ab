import { mapSystemPath, SHARE_INCOMING_PATH } from '@/lib/compose/systemPath'
import { setReturnTo } from '@/lib/shell/returnPath'

/** The router asks it where an address leads that opens the app from outside. */
export function redirectSystemPath({ path }: { path: string }): string {
  const target = mapSystemPath(path)
  // Whoever has to sign in first still gets to what they shared.
  if (target === SHARE_INCOMING_PATH) setReturnTo(target)
  return target
}
