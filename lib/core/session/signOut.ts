import { supabase } from '@/lib/core/backend/supabase'
import { unregisterPushTokenAsync, withSigningOut } from '@/lib/core/session/push'

/** Without a network, the auth client tries to refresh a token that has run out for half a minute. */
export const SIGN_OUT_PATIENCE_MS = 8000

function signOut(scope: 'local' | 'global'): Promise<void> {
  return withSigningOut(async () => {
    let hasGivenUp = false
    let timer: ReturnType<typeof setTimeout> | undefined
    const givingUp = new Promise<never>((_, reject) => {
      timer = setTimeout(() => {
        hasGivenUp = true
        reject(new Error('Sign-out timeout'))
      }, SIGN_OUT_PATIENCE_MS)
    })

    async function leave() {
      await unregisterPushTokenAsync()
      if (hasGivenUp) return
      const { error } = await supabase.auth.signOut({ scope })
      if (error) throw error
    }
    try {
      await Promise.race([leave(), givingUp])
    } finally {
      clearTimeout(timer)
    }
  })
}

/** Signs out of this device. */
export const signOutAndUnregisterPushToken = () => signOut('local')

/** Signs out of every device of the member. */
export const signOutAllDevices = () => signOut('global')
