const preset = require('jest-expo/android/jest-preset')

module.exports = {
  ...preset,
  resolver: 'react-native-worklets/jest/resolver.js',
  moduleNameMapper: { ...preset.moduleNameMapper, '^@/(.*)$': '<rootDir>/$1' },
  setupFiles: [
    ...preset.setupFiles,
    '<rootDir>/dev/testing/backendSetup.js',
    '<rootDir>/dev/testing/widgetSetup.js',
  ],
  testMatch: ['<rootDir>/{lib,components,routes,dev,locales,supabase}/**/*.test.{ts,tsx}'],
  testPathIgnorePatterns: ['/node_modules/', '/.backend/'],
}
