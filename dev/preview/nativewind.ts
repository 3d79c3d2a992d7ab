import { colorScheme } from 'nativewind'

export * from 'nativewind'

// In a browser, NativeWind treats "system" as light. Here it follows the browser's colour scheme.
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
