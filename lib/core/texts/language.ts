import AsyncStorage from '@react-native-async-storage/async-storage'
import { getLocales } from 'expo-localization'
import { create } from 'zustand'

import { reportBackgroundFailure } from '@/lib/core/texts/errors'
import {
  APP_LOCALES,
  FALLBACK_LOCALE,
  i18n,
  UNSUPPORTED_SYSTEM_LOCALE,
  type AppLocale,
} from '@/lib/core/texts/i18n'
import { withTimeout } from '@/lib/core/withTimeout'

export type LanguagePref = AppLocale | 'system'

export const LANG_PREF_KEY = 'lang-pref'
export const HYDRATE_TIMEOUT_MS = 2500

export function isLanguagePref(value: unknown): value is LanguagePref {
  return value === 'system' || APP_LOCALES.some((locale) => locale === value)
}

const LOCALE_OF_LANGUAGE = new Map<string, AppLocale>([
  ['zh', 'zh-Hant'],
  ['en', 'en'],
  ['ja', 'ja'],
])

export function mapTagToLocale(tag: unknown): AppLocale | null {
  if (typeof tag !== 'string') return null
  const [language = ''] = tag.trim().split(/[-_]/)
  return LOCALE_OF_LANGUAGE.get(language.toLowerCase()) ?? null
}

export function resolveSystemLocale(tags: readonly unknown[]): AppLocale {
  for (const tag of tags) {
    const locale = mapTagToLocale(tag)
    if (locale) return locale
  }
  return UNSUPPORTED_SYSTEM_LOCALE
}

export function resolveLocale(pref: LanguagePref, tags: readonly unknown[]): AppLocale {
  return pref === 'system' ? resolveSystemLocale(tags) : pref
}

/** The device's language tags, best first. */
export function getDeviceLocaleTags(): string[] {
  const sources = [
    () => new Intl.DateTimeFormat().resolvedOptions().locale,
    () => getLocales()[0]?.languageTag,
  ]
  return sources.flatMap((read) => {
    try {
      return read() || []
    } catch {
      return []
    }
  })
}

/** Reads the device's languages only if they are needed, since `Intl` takes time to load. */
const localeFor = (pref: LanguagePref) =>
  resolveLocale(pref, pref === 'system' ? getDeviceLocaleTags() : [])

const KEYS_OF_EARLIER_USE = new Set([
  '@categories_cache',
  'theme-pref',
  'review_app_opens',
  'review_prompt_shown',
  'gettingStarted:dismissed:v1',
  'push-token',
])

/** Whether the app was in use on this device before it had a choice of languages. */
export function looksLikeExistingInstall(keys: readonly string[]): boolean {
  return keys.some(
    (key) =>
      KEYS_OF_EARLIER_USE.has(key) ||
      key.startsWith('draft:v1:') ||
      (key.startsWith('sb-') && key.endsWith('-auth-token')),
  )
}

interface LocalePrefState {
  pref: LanguagePref
  /** The language in effect. */
  locale: AppLocale
  /** Whether the stored preference has been read, or given up on. */
  hydrated: boolean
  hydrate: () => Promise<void>
  /** Applies the preference at once; false when it could not be stored. */
  setPref: (pref: LanguagePref) => Promise<boolean>
  /** Follows a change of the device's language. */
  refreshSystem: () => void
}

let hydration: Promise<void> | undefined
/**
 * Whether `readPref` may still store a preference for a first start. False once the user has made a
 * choice or reading has timed out.
 */
let mayStoreFirstRunPref = true

function applyLocale(locale: AppLocale): void {
  if (i18n.language !== locale) void i18n.changeLanguage(locale)
}

function warn(error: unknown, step: string): void {
  reportBackgroundFailure(error, `localePref.${step}`, 'warning')
}

async function readPref(): Promise<LanguagePref> {
  const stored = await AsyncStorage.getItem(LANG_PREF_KEY)
  if (isLanguagePref(stored)) return stored
  if (stored) warn(`invalid stored value: ${stored.slice(0, 20)}`, 'hydrate')

  const firstRunPref = looksLikeExistingInstall(await AsyncStorage.getAllKeys())
    ? FALLBACK_LOCALE
    : 'system'
  if (mayStoreFirstRunPref) {
    await AsyncStorage.setItem(LANG_PREF_KEY, firstRunPref).catch((error) =>
      warn(error, 'firstRunPersist'),
    )
  }
  return firstRunPref
}

async function readPrefWithTimeout(): Promise<LanguagePref> {
  try {
    return await withTimeout(readPref(), HYDRATE_TIMEOUT_MS, () => {
      mayStoreFirstRunPref = false
      warn('hydrate timeout', 'hydrate')
      return FALLBACK_LOCALE
    })
  } catch (error) {
    warn(error, 'hydrate')
    return FALLBACK_LOCALE
  }
}

export const useLocalePref = create<LocalePrefState>()((set, get) => ({
  pref: FALLBACK_LOCALE,
  locale: FALLBACK_LOCALE,
  hydrated: false,

  hydrate: () =>
    (hydration ??= readPrefWithTimeout().then((pref) => {
      const locale = localeFor(pref)
      applyLocale(locale)
      set({ pref, locale, hydrated: true })
    })),

  setPref: async (pref) => {
    mayStoreFirstRunPref = false
    const locale = localeFor(pref)
    applyLocale(locale)
    set({ pref, locale })
    try {
      await AsyncStorage.setItem(LANG_PREF_KEY, pref)
      return true
    } catch (error) {
      warn(error, 'setPref')
      return false
    }
  },

  refreshSystem: () => {
    const { hydrated, pref, locale: current } = get()
    if (!hydrated || pref !== 'system') return
    const locale = resolveSystemLocale(getDeviceLocaleTags())
    if (locale === current) return
    applyLocale(locale)
    set({ locale })
  },
}))
