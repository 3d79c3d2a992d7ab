import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Alert, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Icon } from '@/components/core/Icon'
import { userMessage } from '@/lib/core/errors'
import { signOutAndUnregisterPushToken } from '@/lib/core/push'

/** The app could not find out who uses it. */
export function BootErrorScreen({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation()
  const [signingOut, setSigningOut] = useState(false)

  async function signOut() {
    setSigningOut(true)
    try {
      await signOutAndUnregisterPushToken()
    } catch (error) {
      Alert.alert(t('error.signOutFailed'), userMessage(error, t('error.networkRetry')))
    } finally {
      setSigningOut(false)
    }
  }

  return (
    <View className="flex-1 items-center justify-center gap-5 bg-paper px-8">
      <View className="h-16 w-16 items-center justify-center rounded-full bg-accent/10">
        <Icon name="cloud-offline-outline" size={30} className="text-accent" />
      </View>
      <Text className="max-w-80 text-center text-base text-ink">
        {t('error.profileLoadFailed')}
      </Text>
      <View className="flex-row gap-3">
        <Button label={t('action.retry')} onPress={onRetry} disabled={signingOut} />
        <Button
          label={t(signingOut ? 'action.signingOut' : 'action.signOut')}
          variant="secondary"
          onPress={() => void signOut()}
          disabled={signingOut}
        />
      </View>
    </View>
  )
}
