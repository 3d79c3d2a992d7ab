import type { I18nTextRecord } from '@/lib/contests/texts'
import { APP_LOCALES } from '@/lib/core/texts/i18n'

// The database functions for contests return JSON. Missing fields and unexpected types count as
// absent, so that an older app still shows what it understands.

export type Fields = Record<string, unknown>

export const fieldsOf = (value: unknown): Fields | null =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : null

export const textOrNull = (value: unknown): string | null =>
  typeof value === 'string' ? value : null
export const textOf = (value: unknown, otherwise = ''): string => textOrNull(value) ?? otherwise

/** The id of a record; null if it has none, which makes the record invalid. */
export const idOf = (value: unknown): string | null => textOrNull(value) || null

export const numberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null
export const numberOf = (value: unknown, otherwise = 0): number => numberOrNull(value) ?? otherwise

/** Parses the elements of a list, and leaves out those that can't be read. */
export const listOf = <Item>(
  value: unknown,
  read: (element: Fields, index: number) => Item | null,
): Item[] =>
  (Array.isArray(value) ? value : []).flatMap((element: unknown, index) => {
    const fields = fieldsOf(element)
    const item = fields && read(fields, index)
    return item ? [item] : []
  })

export const parseI18nText = (value: unknown): I18nTextRecord => {
  const texts = fieldsOf(value)
  return Object.fromEntries(
    APP_LOCALES.flatMap((locale) => {
      const text = textOrNull(texts?.[locale])
      return text === null ? [] : [[locale, text]]
    }),
  )
}
