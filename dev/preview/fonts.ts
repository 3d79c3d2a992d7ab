import { loadAsync } from 'expo-font'

// The Android project holds them (app.config.ts).
void loadAsync({
  SpaceGrotesk_500Medium: require('@/assets/fonts/SpaceGrotesk_500Medium.ttf'),
  SpaceGrotesk_700Bold: require('@/assets/fonts/SpaceGrotesk_700Bold.ttf'),
})
