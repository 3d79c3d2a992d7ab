/*
 * Checks that the theme store saves a choice, restores it and falls back to "system" when the
 * stored value is unknown or unreadable.
 */
import type AsyncStorage from '@react-native-async-storage/async-storage'

import { THEME_PREF_KEY, useThemePref } from '@/lib/shell/themePref'

const storage = jest.requireMock<typeof AsyncStorage>('@react-native-async-storage/async-storage')
const mockApply = jest.fn()
jest.mock('nativewind', () => ({ colorScheme: { set: (scheme: string) => mockApply(scheme) } }))

test('the chosen colour scheme survives a restart', async () => {
  useThemePref.getState().setPref('dark')
  // Resets only the state in memory; the stored value stays, as after a restart.
  useThemePref.setState({ pref: 'system' })
  await useThemePref.getState().hydrate()
  expect(useThemePref.getState().pref).toBe('dark')
  // One call comes from `setPref`, the other from `hydrate`.
  expect(mockApply.mock.calls).toEqual([['dark'], ['dark']])
})

test.each(['Dark', 'blue', null])('the stored value %s means "system"', async (stored) => {
  if (stored) await storage.setItem(THEME_PREF_KEY, stored)
  else jest.mocked(storage.getItem).mockRejectedValueOnce(new Error('locked'))
  await useThemePref.getState().hydrate()
  expect(useThemePref.getState().pref).toBe('system')
  expect(mockApply).toHaveBeenLastCalledWith('system')
})
