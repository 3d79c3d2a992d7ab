/*
 * Holds the colour scheme preference in a store, passes it on to NativeWind and saves it on the
 * device. Until `hydrate` has run, the state says "system", whatever was saved.
 */
import AsyncStorage from '@react-native-async-storage/async-storage'
import { colorScheme } from 'nativewind'
import { create } from 'zustand'

export const THEME_PREF_KEY = 'theme-pref'

export type ThemePref = 'system' | 'light' | 'dark'

interface ThemePrefState {
  pref: ThemePref
  setPref: (pref: ThemePref) => void
  /** Applies the stored preference. */
  hydrate: () => Promise<void>
}

export const useThemePref = create<ThemePrefState>()((set) => {
  const apply = (pref: ThemePref) => {
    colorScheme.set(pref)
    set({ pref })
  }
  return {
    pref: 'system',
    setPref: (pref) => {
      apply(pref)
      // If saving fails, the choice still applies until the app restarts.
      AsyncStorage.setItem(THEME_PREF_KEY, pref).catch(() => {})
    },
    hydrate: async () => {
      const stored = await AsyncStorage.getItem(THEME_PREF_KEY).catch(() => null)
      // Unknown values, a missing entry and a failed read all become "system"; the comparison is
      // case-sensitive.
      apply(stored === 'light' || stored === 'dark' ? stored : 'system')
    },
  }
})
