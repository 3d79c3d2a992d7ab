import { View } from 'react-native'

import { Spinner } from '@/components/core/Spinner'
import { GettingStartedEntry } from '@/components/profile/GettingStartedEntry'
import { ProfileView } from '@/components/profile/ProfileView'
import { useDesktopColumn } from '@/lib/core/screens/wideWindow'
import { useGuestMode, useSessionStore } from '@/lib/core/session/session'
import { useInsets } from '@/lib/core/theme'

/** The tab with the member's own profile. */
export function Profile() {
  const { top } = useInsets()
  const column = useDesktopColumn()
  const { isMemberReady } = useGuestMode()
  const userId = useSessionStore(({ session }) => session?.user.id)
  if (!userId) return <Spinner fill />
  return (
    <View style={{ paddingTop: top }} className="flex-1 bg-paper">
      {isMemberReady && (
        <View style={column}>
          <GettingStartedEntry />
        </View>
      )}
      <ProfileView userId={userId} />
    </View>
  )
}
