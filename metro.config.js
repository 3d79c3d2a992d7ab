// Use React Native's `fetch`, which resolves only with a complete body. Expo's would take a body
// that broke off for a complete one.
process.env.EXPO_PUBLIC_USE_RN_FETCH ??= '1'

const fs = require('node:fs')
const path = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')
const { withNativeWind } = require('nativewind/metro')

const config = getDefaultConfig(__dirname)
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: false, inlineRequires: true },
})

/**
 * In the browser, a file of dev/preview replaces the native module that it is named after:
 * `expo-secure-store.ts`, `@scope__name.ts` for `@scope/name`, and `react-native.Alert.ts` for a
 * single export of React Native.
 */
const previewFolder = path.join(__dirname, 'dev/preview')
const standIns = new Map(
  fs
    .readdirSync(previewFolder, { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => [
      name.replace(/\.tsx?$/, '').replace('__', '/'),
      path.join(previewFolder, name),
    ]),
)

function nativeModuleName(moduleName) {
  const framework = /^(?:react-native-web\/dist|\.)\/exports\/(\w+)$/.exec(moduleName)
  return framework ? `react-native.${framework[1]}` : moduleName
}

config.resolver.resolveRequest = (context, moduleName, platform) => {
  const standIn = platform === 'web' ? standIns.get(nativeModuleName(moduleName)) : undefined
  // A stand-in may import the module that it replaces.
  return standIn && context.originModulePath !== standIn
    ? { type: 'sourceFile', filePath: standIn }
    : context.resolveRequest(context, moduleName, platform)
}

module.exports = withNativeWind(config, { input: './global.css' })
