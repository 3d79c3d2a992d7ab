/*
 * Wraps the sign-out in a hook whose flag is true while the call runs, so that a screen can show
 * progress; a failure ends in an alert and isn't passed on.
 */
import { useState } from 'react'
import { Alert } from 'react-native'

import { signOutAndUnregisterPushToken } from '@/lib/core/session/signOut'
import { userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

/** Signs out of this device, and shows an alert if that fails. */
export function useSigningOut() {
  const [signingOut, setSigningOut] = useState(false)

  async function signOut() {
    setSigningOut(true)
    try {
      await signOutAndUnregisterPushToken()
    } catch (error) {
      Alert.alert(
        i18n.t('common:error.signOutFailed'),
        userMessage(error, i18n.t('common:error.networkRetry')),
      )
    }
    // Also reached after a failure, because the catch block doesn't rethrow.
    setSigningOut(false)
  }

  return { signingOut, signOut }
}
