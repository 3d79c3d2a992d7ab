import Ionicons from '@expo/vector-icons/Ionicons'
import { loadAsync } from 'expo-font'
import { useEffect } from 'react'
import { View } from 'react-native'

import { AnnouncementGate } from '@/components/account/AnnouncementGate'
import { CelebrationHost } from '@/components/compose/CelebrationHost'
import { Spinner } from '@/components/core/Spinner'
import { CrossPostSheetHost } from '@/components/post/CrossPostSheet'
import { AlertSheetHost } from '@/components/shell/AlertSheetHost'
import { AppProviders } from '@/components/shell/AppProviders'
import { BootErrorScreen } from '@/components/shell/BootErrorScreen'
import { OfflineBanner } from '@/components/shell/OfflineBanner'
import { PublicAuthDialog } from '@/components/shell/PublicAuthDialog'
import { RootStack } from '@/components/shell/RootStack'
import { ToastHost } from '@/components/shell/ToastHost'
import { useBadgeCelebration } from '@/lib/compose/badgeCheck'
import { useSessionStore } from '@/lib/core/session/session'
import { useAnalyticsConsent } from '@/lib/shell/analyticsConsent'
import { useRouteGating } from '@/lib/shell/gating'
import { useImageCacheOwner } from '@/lib/shell/imageCacheOwner'
import { useLocaleBootstrap } from '@/lib/shell/localeBootstrap'
import { useNotificationTaps } from '@/lib/shell/notificationTaps'
import { useProfileRefresh } from '@/lib/shell/profileRefresh'
import { usePushRegistration } from '@/lib/shell/pushRegistration'
import { useSessionBootstrap } from '@/lib/shell/sessionBootstrap'
import { useStoreReview } from '@/lib/shell/storeReview'
import { useThemePref } from '@/lib/shell/themePref'

/** Starts the app, and renders all screens and what can open over them. */
export function AppRoot() {
  // The order matters: once the session is restored, the effect of `useRouteGating` redirects the
  // member before the effects of the other hooks run.
  const { revalidating, retry } = useSessionBootstrap()
  useRouteGating()
  usePushRegistration()
  useAnalyticsConsent()
  useImageCacheOwner()
  useProfileRefresh()
  useStoreReview()
  useBadgeCelebration()
  useNotificationTaps()
  const isLanguageLoaded = useLocaleBootstrap()
  useEffect(() => {
    void loadAsync(Ionicons.font)
    void useThemePref.getState().hydrate()
  }, [])

  const hasFailed = useSessionStore((state) => state.bootError)
  const isLoading = useSessionStore((state) => state.loading)
  if (hasFailed) return <BootErrorScreen onRetry={retry} />
  if (isLoading) return <StartSpinner />
  return (
    <AppProviders>
      <OfflineBanner revalidating={revalidating}>
        <RootStack />
      </OfflineBanner>
      {/* These can open over any screen. Modules are loaded when first used (metro.config.js), so
          a host that renders its component only when needed doesn't slow down the start. */}
      <AnnouncementGate />
      <ToastHost />
      <AlertSheetHost />
      <PublicAuthDialog />
      <CelebrationHost />
      <CrossPostSheetHost />
      {!isLanguageLoaded && (
        <View className="absolute inset-0">
          <StartSpinner />
        </View>
      )}
    </AppProviders>
  )
}

function StartSpinner() {
  return (
    <View className="flex-1 bg-paper">
      <Spinner size="large" fill />
    </View>
  )
}
