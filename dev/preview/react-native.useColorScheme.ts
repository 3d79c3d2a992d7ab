import { useColorScheme } from './nativewind'

/** The scheme as it was chosen in the app, which the browser doesn't know. */
export default () => useColorScheme().colorScheme
