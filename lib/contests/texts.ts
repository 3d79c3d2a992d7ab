import { columnLanguage } from '@/lib/core/backend/translatedColumns'
import { APP_LOCALES, type AppLocale } from '@/lib/core/texts/i18n'

/** A text of a contest in the languages that it was written in. */
export type I18nTextRecord = Partial<Record<AppLocale, string>>

/** The text in the reader's language, else in another one; empty if there is none. */
export function pickText(texts: I18nTextRecord | null | undefined, language: string): string {
  const order = [columnLanguage(language), ...APP_LOCALES]
  return order.map((locale) => texts?.[locale]).find((text) => text?.trim()) ?? ''
}
