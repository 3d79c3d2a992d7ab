const { withMainActivity } = require('expo/config-plugins')

const CREATED = '    super.onCreate(null)\n'

const NO_FADE_OUT = `\
    // Without Expo's fade-out, the system removes the splash screen once the app shows.
    if (Build.VERSION.SDK_INT in Build.VERSION_CODES.S..Build.VERSION_CODES.TIRAMISU) {
      splashScreen.clearOnExitAnimationListener()
    }
`

/**
 * Config plugin that patches MainActivity: on Android 12 and 13, the system removes the splash
 * screen. If members leave the app while it starts, the fade-out of Expo SDK 57 would leave the
 * splash screen over the app until they end it.
 */
module.exports = (config) =>
  withMainActivity(config, (activity) => {
    const { contents } = activity.modResults
    if (contents.includes('clearOnExitAnimationListener')) return activity
    if (!contents.includes(CREATED)) throw new Error('MainActivity has no onCreate to patch')
    activity.modResults.contents = contents.replace(CREATED, CREATED + NO_FADE_OUT)
    return activity
  })
