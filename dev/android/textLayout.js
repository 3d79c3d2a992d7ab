const { AndroidConfig, withAndroidStyles } = require('expo/config-plugins')

const DIFFERENCES = ['android:useBoundsForWidth', 'android:useLocalePreferredLineHeightForMinimum']

/**
 * Config plugin that makes Android lay out texts as React Native measures them. Android 15 and later
 * would use the drawn width of the letters, which can exceed the measured one. The last word of a
 * text would then wrap to a line for which there is no room, and not show. On phones in Chinese or
 * Japanese, a new line in a field would also be higher than measured until something stands in it.
 */
module.exports = (config) =>
  withAndroidStyles(config, (styles) => {
    for (const name of DIFFERENCES) {
      styles.modResults = AndroidConfig.Styles.assignStylesValue(styles.modResults, {
        add: true,
        parent: AndroidConfig.Styles.getAppThemeGroup(),
        name,
        value: 'false',
        targetApi: '35',
      })
    }
    return styles
  })
