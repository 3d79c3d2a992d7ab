const { AndroidConfig, withAndroidStyles } = require('expo/config-plugins')

/**
 * Config plugin that makes Android break lines where React Native expects it. Android 15 and later
 * would use the drawn width of the letters, which can exceed the measured one. The last word of a
 * text would then wrap to a line for which there is no room, and not show.
 */
module.exports = (config) =>
  withAndroidStyles(config, (styles) => {
    styles.modResults = AndroidConfig.Styles.assignStylesValue(styles.modResults, {
      add: true,
      parent: AndroidConfig.Styles.getAppThemeGroup(),
      name: 'android:useBoundsForWidth',
      value: 'false',
      targetApi: '35',
    })
    return styles
  })
