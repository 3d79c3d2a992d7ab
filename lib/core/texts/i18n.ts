import { createInstance } from 'i18next'
import { initReactI18next } from 'react-i18next'

import { NAMESPACES, resources } from '@/locales/catalogs'

import { ensurePluralRules } from '@/lib/core/texts/pluralRules'

export const APP_LOCALES = ['zh-Hant', 'en', 'ja'] as const
export type AppLocale = (typeof APP_LOCALES)[number]

/** The language when the app starts, and the fallback for missing translations. */
export const FALLBACK_LOCALE = 'zh-Hant' satisfies AppLocale
/** The language for devices that use none of the app's languages. */
export const UNSUPPORTED_SYSTEM_LOCALE = 'en' satisfies AppLocale

/** How numbers and dates are written in each language. */
export const INTL_LOCALE: Record<AppLocale, string> = {
  'zh-Hant': 'zh-TW',
  en: 'en-US',
  ja: 'ja-JP',
}

/** Returns the locale for `toLocaleString` and the like, by the app's language. */
export const intlLocaleOf = (language: string): string =>
  INTL_LOCALE[APP_LOCALES.find((known) => known === language) ?? FALLBACK_LOCALE]

export const LOCALE_NATIVE_NAMES: Record<AppLocale, string> = {
  'zh-Hant': '繁體中文',
  en: 'English',
  ja: '日本語',
}

// Text keys are type-checked. A screen that also uses the texts of another namespace asks for both:
// `useTranslation(['post', 'common'])`, `t('common:action.cancel')`.
declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'common'
    resources: (typeof resources)['zh-Hant']
  }
}

/**
 * Puts an invisible character between the braces of `{{` in an inserted value, so that i18next
 * doesn't treat it as a placeholder.
 */
export const neutralizeTemplates = (value: unknown) => String(value).replaceAll('{{', '{\u2060{')

ensurePluralRules()

/** The texts of the app in the language in effect. */
export const i18n = createInstance()

void i18n.use(initReactI18next).init({
  resources,
  lng: FALLBACK_LOCALE,
  fallbackLng: FALLBACK_LOCALE,
  supportedLngs: APP_LOCALES,
  load: 'currentOnly',
  ns: NAMESPACES,
  defaultNS: 'common',
  initAsync: false,
  interpolation: { escapeValue: true, escape: neutralizeTemplates },
  react: { useSuspense: false },
  saveMissing: false,
  showSupportNotice: false,
})
