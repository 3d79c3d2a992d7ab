import { timeSince } from '@/lib/core/clock'
import { APP_LOCALES, FALLBACK_LOCALE, i18n, INTL_LOCALE } from '@/lib/core/i18n'

/** How long ago something was written; its date after a day. While drawing: `useLiveText`. */
export function timeAgo(at: string, now: number): string {
  const { unit, count } = timeSince(at, now)
  if (unit === 'seconds') return i18n.t('format:timeAgo.justNow')
  if (unit === 'minutes' || unit === 'hours') return i18n.t(`format:timeAgo.${unit}`, { count })
  const locale = APP_LOCALES.find((known) => known === i18n.language) ?? FALLBACK_LOCALE
  return new Date(at).toLocaleDateString(INTL_LOCALE[locale])
}
