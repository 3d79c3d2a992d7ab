import { useEffect } from 'react'
import { AppState } from 'react-native'

import { useLocalePref } from '@/lib/core/texts/language'

/** Loads the language preference and follows the device's language; false until it is loaded. */
export function useLocaleBootstrap(): boolean {
  useEffect(() => {
    const { hydrate, refreshSystem } = useLocalePref.getState()
    void hydrate()
    const foreground = AppState.addEventListener('change', (state) => {
      if (state === 'active') refreshSystem()
    })
    return () => foreground.remove()
  }, [])
  return useLocalePref((state) => state.hydrated)
}
