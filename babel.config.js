// Only the app's own elements have classes. The libraries' go without the wrapper that looks for
// them, which costs as much as the element itself.
const isOwn = (file) => !!file && !file.includes('node_modules')

module.exports = function (api) {
  api.cache(true)
  return {
    presets: ['babel-preset-expo'],
    overrides: [{ test: isOwn, presets: ['nativewind/babel'] }],
  }
}
