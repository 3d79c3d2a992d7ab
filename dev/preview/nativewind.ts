import { colorScheme } from 'nativewind'

export * from 'nativewind'

// In a browser the styling layer takes "system" for light; here it follows the browser's scheme.
const prefersDark = window.matchMedia('(prefers-color-scheme: dark)')
const apply = colorScheme.set
let followsSystem = false

colorScheme.set = (scheme) => {
  followsSystem = scheme === 'system'
  apply(followsSystem ? (prefersDark.matches ? 'dark' : 'light') : scheme)
}
prefersDark.addEventListener('change', () => {
  if (followsSystem) colorScheme.set('system')
})
