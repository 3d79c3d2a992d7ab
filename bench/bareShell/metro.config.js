const path = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')

// Uses the app's packages, and bundles them in the same way.
const config = getDefaultConfig(__dirname)
config.watchFolders = [path.join(__dirname, '../../node_modules')]
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: false, inlineRequires: true },
})

module.exports = config
