import '../../../global.css'
import '@/lib/core/i18n'

import { useFonts } from 'expo-font'
import { Stack } from 'expo-router'

import { AlertSheetHost } from '@/components/core/AlertSheetHost'
import { ToastHost } from '@/components/core/ToastHost'
import { AppProviders } from '@/components/shell/AppProviders'

export default function PreviewFrame() {
  useFonts({
    SpaceGrotesk_500Medium: require('@/assets/fonts/SpaceGrotesk_500Medium.ttf'),
    SpaceGrotesk_700Bold: require('@/assets/fonts/SpaceGrotesk_700Bold.ttf'),
  })
  return (
    <AppProviders>
      <Stack screenOptions={{ headerShown: false }} />
      <ToastHost />
      <AlertSheetHost />
    </AppProviders>
  )
}
