const { withAndroidManifest } = require('expo/config-plugins')

const FEATURES = ['android.hardware.camera', 'android.hardware.camera.autofocus']

/**
 * Config plugin that declares the camera as optional. Stores take the permission to use it for a
 * need, and hide the app on tablets without a camera on the back, or without autofocus.
 */
module.exports = (config) =>
  withAndroidManifest(config, (android) => {
    const { manifest } = android.modResults
    const others = manifest['uses-feature']?.filter(
      ({ $ }) => !FEATURES.includes($['android:name']),
    )
    manifest['uses-feature'] = [
      ...(others ?? []),
      ...FEATURES.map((name) => ({ $: { 'android:name': name, 'android:required': 'false' } })),
    ]
    return android
  })
