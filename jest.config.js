const preset = require('jest-expo/android/jest-preset')

module.exports = {
  ...preset,
  resolver: 'react-native-worklets/jest/resolver.js',
  moduleNameMapper: {
    ...preset.moduleNameMapper,
    '^@/(.*)$': '<rootDir>/$1',
    // Without this, Jest would load the package's ES module, which it can't run.
    '^otpauth$': '<rootDir>/node_modules/otpauth/dist/otpauth.node.cjs',
  },
  setupFiles: [
    ...preset.setupFiles,
    '<rootDir>/dev/testing/widgetSetup.js',
    '<rootDir>/dev/testing/backendSetup.js',
  ],
  setupFilesAfterEnv: ['<rootDir>/dev/testing/patience.js'],
  testMatch: ['<rootDir>/{lib,components,routes,dev,locales,supabase}/**/*.test.{ts,tsx}'],
  testPathIgnorePatterns: ['/node_modules/', '/.backend/'],
  // Starting a backend and its first responses can be slow on a busy machine.
  testTimeout: 30_000,
}
