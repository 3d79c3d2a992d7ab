// Only the app's own elements have class names. Libraries are compiled without NativeWind's
// wrapper, which would look for class names and costs as much as the element itself.
const isOwn = (file) => !!file && !file.includes('node_modules')

module.exports = function (api) {
  api.cache(true)
  return {
    presets: ['babel-preset-expo'],
    overrides: [{ test: isOwn, presets: ['nativewind/babel'] }],
  }
}
