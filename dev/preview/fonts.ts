import { loadAsync } from 'expo-font'

// The Android app has these fonts built in (app.config.ts).
void loadAsync({
  SpaceGrotesk_500Medium: require('@/assets/fonts/SpaceGrotesk_500Medium.ttf'),
  SpaceGrotesk_700Bold: require('@/assets/fonts/SpaceGrotesk_700Bold.ttf'),
})
