const path = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')

// The packages are those of the app.
const config = getDefaultConfig(__dirname)
config.watchFolders = [path.join(__dirname, '../../node_modules')]

module.exports = config
