const { withMainActivity } = require('expo/config-plugins')

const ON_CREATE = '  override fun onCreate(savedInstanceState: Bundle?) {\n'

const ON_DESTROY = `\
  /** Tells React Native at once when Android replaces this activity. */
  override fun onDestroy() {
    super.onDestroy()
    if (isChangingConfigurations) reactHost?.onHostDestroy(this)
  }

`

/**
 * Config plugin that patches MainActivity: members can still pick photos after they change the
 * phone's language, font size or display size. Android then replaces the activity, and Expo SDK 57
 * tells React Native only after the new one has started, which then gets no photo picker.
 */
module.exports = (config) =>
  withMainActivity(config, (activity) => {
    const { contents } = activity.modResults
    if (contents.includes('fun onDestroy')) return activity
    if (!contents.includes(ON_CREATE)) throw new Error('MainActivity has no onCreate to patch')
    activity.modResults.contents = contents.replace(ON_CREATE, ON_DESTROY + ON_CREATE)
    return activity
  })
