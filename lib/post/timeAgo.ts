import { timeSince } from '@/lib/core/clock'
import { i18n, intlLocaleOf } from '@/lib/core/texts/i18n'

/**
 * How long ago something was written, or its date after a day. Components call it through
 * `useLiveText`.
 */
export function timeAgo(at: string, now: number): string {
  const { unit, count } = timeSince(at, now)
  if (unit === 'seconds') return i18n.t('format:timeAgo.justNow')
  if (unit === 'minutes' || unit === 'hours') return i18n.t(`format:timeAgo.${unit}`, { count })
  return new Date(at).toLocaleDateString(intlLocaleOf(i18n.language))
}
