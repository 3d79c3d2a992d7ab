import { useLocalSearchParams } from 'expo-router'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { ScreenHeader } from '@/components/core/ScreenHeader'
import { ProfileView } from '@/components/profile/ProfileView'
import { useDesktopColumn } from '@/lib/core/screens/wideWindow'

/** The screen of any member's profile. */
export function UserProfile() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { t } = useTranslation('profile')
  return (
    <View className="flex-1 bg-paper">
      <View style={useDesktopColumn()}>
        <ScreenHeader title={t('user.title')} />
      </View>
      <ProfileView key={id} userId={id} />
    </View>
  )
}
