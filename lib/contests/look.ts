import { useColorScheme } from 'nativewind'

/** Contests stand on a ground of their own, which sets them apart from the rest of the app. */
const GROUNDS = { light: { bg: '#f3efff' }, dark: { bg: '#171327' } } as const

export function useContestColors() {
  const scheme = useColorScheme().colorScheme === 'dark' ? 'dark' : 'light'
  return { scheme, c: GROUNDS[scheme] }
}
