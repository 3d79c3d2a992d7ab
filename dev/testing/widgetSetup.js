/* global jest */
// Widgets measure safe areas and take gestures, which need the phone: tests get plain ones.
require('react-native-gesture-handler/jestSetup')

jest.mock(
  'react-native-safe-area-context',
  () => jest.requireActual('react-native-safe-area-context/jest/mock').default,
)

// Icons would redraw once their font has loaded, after the test looked.
jest.mock('expo-font', () => ({ ...jest.requireActual('expo-font'), isLoaded: () => true }))

// A web view is the phone's own.
jest.mock('react-native-webview', () => ({ WebView: 'WebView' }))

// The phone's storage: an empty one for each test file.
jest.mock('@react-native-async-storage/async-storage', () =>
  jest.requireActual('@react-native-async-storage/async-storage/jest/async-storage-mock'),
)
