export const APP_SCHEME = 'tandrelix'
/** The screen that takes in what other apps share. */
export const SHARE_INCOMING_PATH = '/share-incoming'

/** The address under which the phone opens the app with a share. */
const SHARE_ADDRESS = new RegExp(`^${APP_SCHEME}://expo-sharing/?(?:[?#].*)?$`, 'is')

/** Turns the address of an incoming share into its screen's path; leaves all others alone. */
export function mapSystemPath<Path>(path: Path): Path | typeof SHARE_INCOMING_PATH {
  const isShare = typeof path === 'string' && SHARE_ADDRESS.test(path.trim())
  return isShare ? SHARE_INCOMING_PATH : path
}
