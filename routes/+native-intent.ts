import { mapSystemPath, SHARE_INCOMING_PATH } from '@/lib/compose/incomingShare'
import { supabase } from '@/lib/core/backend/supabase'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'
import { endOAuth, isOAuthReturn } from '@/lib/shell/oauth'
import { setReturnTo } from '@/lib/shell/returnPath'

/** The router asks it where an address leads that opens the app from outside. */
export function redirectSystemPath({ path, initial }: { path: string; initial: boolean }): string {
  if (isOAuthReturn(path)) {
    // The sign-in screen waits for this one, unless the system has ended the app meanwhile.
    if (initial) {
      endOAuth(supabase.auth, path).catch((error) =>
        reportBackgroundFailure(error, 'oauth return failed', 'warning'),
      )
    }
    // Leaves the router where it is.
    return ''
  }
  const target = mapSystemPath(path)
  // Whoever has to sign in first still gets to what they shared.
  if (target === SHARE_INCOMING_PATH) setReturnTo(target)
  return target
}
