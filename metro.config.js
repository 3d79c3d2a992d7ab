const fs = require('node:fs')
const path = require('node:path')
const { getDefaultConfig } = require('expo/metro-config')
const { withNativeWind } = require('nativewind/metro')

const config = getDefaultConfig(__dirname)
config.transformer.getTransformOptions = async () => ({
  transform: { experimentalImportSupport: false, inlineRequires: true },
})

// In the browser, a native module is replaced by the file of its name under dev/preview.
// `@scope/module` is found as `scope__module`.
const previewFolder = path.join(__dirname, 'dev/preview')
const standIns = new Map(
  fs
    .readdirSync(previewFolder)
    .filter((file) => /\.tsx?$/.test(file))
    .map((file) => {
      const name = file.replace(/\.tsx?$/, '')
      return [
        name.includes('__') ? `@${name.replace('__', '/')}` : name,
        path.join(previewFolder, file),
      ]
    }),
)
config.resolver.resolveRequest = (context, moduleName, platform) => {
  const standIn = platform === 'web' ? standIns.get(moduleName) : undefined
  // A stand-in may build on the real module; only its own import of that name passes through.
  if (standIn && context.originModulePath !== standIn)
    return { type: 'sourceFile', filePath: standIn }
  return context.resolveRequest(context, moduleName, platform)
}

module.exports = withNativeWind(config, { input: './global.css' })
