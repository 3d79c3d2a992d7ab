import type { ExpoConfig } from 'expo/config'

import palette from './lib/core/palette.json'

/** Android applies a font weight only to a font that is registered with that weight. */
const displayFont = (style: string, weight: number) => {
  const name = `SpaceGrotesk_${weight}${style}`
  return {
    fontFamily: name,
    fontDefinitions: [{ path: `./assets/fonts/${name}.ttf`, weight }],
  }
}

const config: ExpoConfig = {
  name: '雲櫃手記',
  slug: 'tandrelix',
  scheme: 'tandrelix',
  version: '1.0.0',
  orientation: 'default',
  userInterfaceStyle: 'automatic',
  platforms: ['android', 'web'],
  icon: './assets/brand/icon.png',
  android: {
    package: 'com.tandrelix.app',
    versionCode: 1,
    adaptiveIcon: {
      foregroundImage: './assets/brand/icon-foreground.png',
      backgroundColor: palette.light.accent,
    },
    googleServicesFile: process.env.GOOGLE_SERVICES_JSON || undefined,
    // React Native's template requests this for its developer tools. Debug builds keep it.
    blockedPermissions: ['android.permission.SYSTEM_ALERT_WINDOW'],
  },
  web: { bundler: 'metro', output: 'single' },
  plugins: [
    ['expo-font', { android: { fonts: [displayFont('Bold', 700), displayFont('Medium', 500)] } }],
    ['expo-image-picker', { microphonePermission: false }],
    [
      'expo-splash-screen',
      {
        image: './assets/brand/splash.png',
        imageWidth: 120,
        backgroundColor: palette.light.paper,
        dark: { backgroundColor: palette.dark.paper },
      },
    ],
    [
      'expo-notifications',
      { icon: './assets/brand/notification.png', color: palette.light.accent },
    ],
    [
      'expo-sharing',
      {
        android: {
          enabled: true,
          singleShareMimeTypes: ['text/plain', 'image/*'],
          multipleShareMimeTypes: ['image/*'],
        },
      },
    ],
    ['expo-router', { root: './routes', sitemap: false }],
    './dev/android/openingIntent.js',
    './dev/android/optionalCamera.js',
    './dev/android/buildMemory.js',
    './dev/android/deadConnections.js',
    './dev/android/textLayout.js',
    './dev/android/photoPicker.js',
    './dev/android/splashScreen.js',
    './dev/android/photoFormats.js',
    './dev/android/backupRules.js',
  ],
  experiments: { typedRoutes: true, reactCompiler: true },
  extra: {
    sentryDsn: process.env.EXPO_PUBLIC_SENTRY_DSN || undefined,
    eas: { projectId: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID || undefined },
  },
}

export default config
