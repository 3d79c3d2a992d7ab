import { useEffect, useEffectEvent, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { CentredText } from '@/components/core/CentredText'
import { Icon } from '@/components/core/Icon'
import { useIsOffline } from '@/lib/shell/connectivity'
import { useSigningOut } from '@/lib/shell/signingOut'

/** Shown when the session or the profile couldn't be loaded. Retries when the network is back. */
export function BootErrorScreen({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation()
  const { signingOut, signOut } = useSigningOut()
  const isOffline = useIsOffline()
  const wasOffline = useRef(false)
  const retryOnReturn = useEffectEvent(() => {
    if (wasOffline.current && !isOffline && !signingOut) onRetry()
    wasOffline.current = isOffline
  })
  useEffect(() => retryOnReturn(), [isOffline])
  return (
    <View className="flex-1 items-center justify-center gap-5 bg-paper px-8">
      <View className="h-16 w-16 items-center justify-center rounded-full bg-accent/10">
        <Icon name="cloud-offline-outline" size={30} className="text-accent" />
      </View>
      <CentredText className="max-w-80 text-base text-ink">
        {t('error.profileLoadFailed')}
      </CentredText>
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
