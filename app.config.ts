import type { ExpoConfig } from 'expo/config'

const config: ExpoConfig = {
  name: '雲櫃手記',
  slug: 'tandrelix',
  scheme: 'tandrelix',
  version: '1.0.0',
  orientation: 'default',
  userInterfaceStyle: 'automatic',
  platforms: ['android', 'web'],
  android: { package: 'com.tandrelix.app' },
  web: { bundler: 'metro', output: 'single' },
  plugins: [['expo-router', { root: './routes' }]],
  experiments: { typedRoutes: true, reactCompiler: true },
  extra: {
    sentryDsn: process.env.EXPO_PUBLIC_SENTRY_DSN || undefined,
    eas: { projectId: process.env.EXPO_PUBLIC_PUSH_PROJECT_ID || undefined },
  },
}

export default config
