const path = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')

// The packages, and how they are bundled, are those of the app.
const config = getDefaultConfig(__dirname)
config.watchFolders = [path.join(__dirname, '../../node_modules')]
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: false, inlineRequires: true },
})

module.exports = config
