import { useColorScheme } from './nativewind'

/** The colour scheme that was chosen in the app, and not the browser's. */
export default () => useColorScheme().colorScheme
