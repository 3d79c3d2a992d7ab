import { useEffect } from 'react'
import { AppState } from 'react-native'

import { useSessionStore } from '@/lib/core/session/session'
import { isAalRequiredError } from '@/lib/core/texts/errors'

import { readOwnProfile } from '@/lib/shell/ownProfile'

/** Refetches the member's profile whenever the app returns to the foreground. */
export function useProfileRefresh(): void {
  const userId = useSessionStore((state) => state.session?.user.id)
  const mfaRequired = useSessionStore((state) => state.mfaRequired)

  useEffect(() => {
    if (!userId || mfaRequired) return
    let isWatching = true

    async function refresh() {
      const { profile: before } = useSessionStore.getState()
      const { data, error } = await readOwnProfile()
      const { session, profile, mfaRequired, setAuth, setBootError, setProfile } =
        useSessionStore.getState()
      if (!isWatching || session?.user.id !== userId) return
      if (data && !error) {
        // A profile that was saved meanwhile is newer than this response.
        if (profile === before) setProfile(data)
      } else if (isAalRequiredError(error) && !mfaRequired) {
        setAuth(session, null, true)
        setBootError(false)
      }
    }

    const foreground = AppState.addEventListener('change', (state) => {
      // A refresh that fails leaves the profile as it is.
      if (state === 'active') refresh().catch(() => {})
    })
    return () => {
      isWatching = false
      foreground.remove()
    }
  }, [userId, mfaRequired])
}
