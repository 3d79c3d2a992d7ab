/**
 * Edits the Kotlin source of MainActivity as text. It puts a method before `onCreate` and a few
 * lines at the start of its body, and stops with an error if the expected signature isn't there.
 */
const { withMainActivity } = require('expo/config-plugins')

const ON_CREATE = '  override fun onCreate(savedInstanceState: Bundle?) {\n'

const onNewIntent = (scheme) => `\
  /** Keeps the new intent: while React Native is still starting, it reads the URL from there. */
  override fun onNewIntent(intent: Intent) {
    super.onNewIntent(intent)
    val isShare = intent.action == Intent.ACTION_SEND || intent.action == Intent.ACTION_SEND_MULTIPLE
    setIntent(if (isShare) Intent(Intent.ACTION_VIEW, Uri.parse("${scheme}://expo-sharing")) else intent)
  }

`

const FORGET = `\
    // Android restores the app with the intent that first opened it, which was handled then.
    val isFromHistory = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isFromHistory) setIntent(Intent(Intent.ACTION_MAIN))
`

/**
 * Config plugin that patches MainActivity: links and shares reach the app even after Android has
 * killed it, and each is handled only once.
 */
module.exports = (config) =>
  withMainActivity(config, (activity) => {
    const { contents } = activity.modResults
    // Keeps a second run on the same project from adding the method twice.
    if (contents.includes('fun onNewIntent')) return activity
    if (!contents.includes(ON_CREATE)) throw new Error('MainActivity has no onCreate to patch')
    activity.modResults.contents = contents
      .replace(
        'import android.os.Build\n',
        'import android.content.Intent\nimport android.net.Uri\n$&',
      )
      .replace(ON_CREATE, onNewIntent(config.scheme) + ON_CREATE + FORGET)
    return activity
  })
