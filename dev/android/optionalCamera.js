const { withAndroidManifest } = require('expo/config-plugins')

/**
 * Config plugin that declares the camera as optional. Stores take the permission to use it for a
 * need, and hide the app on tablets without a camera on the back, or without autofocus.
 */
module.exports = (config) =>
  withAndroidManifest(config, (android) => {
    android.modResults.manifest['uses-feature'] = ['camera', 'camera.autofocus'].map((name) => ({
      $: { 'android:name': `android.hardware.${name}`, 'android:required': 'false' },
    }))
    return android
  })
