import { columnLanguage } from '@/lib/core/backend/translatedColumns'
import { APP_LOCALES, type AppLocale } from '@/lib/core/texts/i18n'

/** A text of a contest in the languages that it was written in. */
export type I18nTextRecord = Partial<Record<AppLocale, string>>

/** The text for a reader, in another language where theirs has none. */
export function pickText(texts: I18nTextRecord | null | undefined, language: string): string {
  const order = [columnLanguage(language), ...APP_LOCALES]
  return order.map((locale) => texts?.[locale]).find((text) => text?.trim()) ?? ''
}
