import AsyncStorage from '@react-native-async-storage/async-storage'
import { useQuery } from '@tanstack/react-query'

import { queryClient } from '@/lib/core/queryClient'
import { reportBackgroundFailure } from '@/lib/core/texts/errors'

const storageKey = (uid: string) => `profileSetup:dismissed:v1:${uid}`
const DISMISSED = '1'

/** Whether the member has closed the profile setup guide on this phone; true until it is known. */
export function useSetupGuide(uid: string) {
  const queryKey = ['profile-setup-guide', uid]
  const { data: isDismissed = true } = useQuery({
    queryKey,
    queryFn: async () => {
      try {
        return (await AsyncStorage.getItem(storageKey(uid))) === DISMISSED
      } catch (error) {
        reportBackgroundFailure(error, 'Profile setup guide dismissal read failed')
        return false
      }
    },
    staleTime: Infinity,
    // The device's own storage also works offline.
    networkMode: 'always',
  })
  return {
    isDismissed,
    dismiss() {
      queryClient.setQueryData(queryKey, true)
      AsyncStorage.setItem(storageKey(uid), DISMISSED).catch((error: unknown) =>
        reportBackgroundFailure(error, 'Profile setup guide dismissal save failed'),
      )
    },
  }
}
