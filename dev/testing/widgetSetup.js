/* global jest */
// Gestures and safe areas need native modules, so tests get mocks.
require('react-native-gesture-handler/jestSetup')

jest.mock(
  'react-native-safe-area-context',
  () => jest.requireActual('react-native-safe-area-context/jest/mock').default,
)

// Otherwise icons render again when their font has loaded, which may be after the test's checks.
jest.mock('expo-font', () => ({ ...jest.requireActual('expo-font'), isLoaded: () => true }))

// Web views need a native module.
jest.mock('react-native-webview', () => ({ WebView: 'WebView' }))

// AsyncStorage needs a native module. Each test file gets an empty mock.
jest.mock('@react-native-async-storage/async-storage', () =>
  jest.requireActual('@react-native-async-storage/async-storage/jest/async-storage-mock'),
)
