import type { ImperativeRouter } from 'expo-router'

/** Leaves the current screen; one opened from outside the app has nothing to go back to. */
export function goBackOrHome(
  router: Pick<ImperativeRouter, 'canGoBack' | 'back' | 'replace'>,
): void {
  if (router.canGoBack()) router.back()
  else router.replace('/')
}
