import templates from '@/locales/zh-Hant/dbErrors.json'

import { FALLBACK_LOCALE, i18n } from '@/lib/core/texts/i18n'
import { ntd } from '@/lib/core/texts/money'

type MessageKey = keyof typeof templates

interface CompiledTemplate {
  key: MessageKey
  pattern: RegExp
  names: string[]
}

type MessageValues = Partial<Record<'p1' | 'p2' | 'p3' | 'p4', string>>

/** Returns a pattern that matches backend messages of a template and captures their values. */
export function templateToRegExp(template: string): { pattern: RegExp; names: string[] } {
  const names: string[] = []
  // Because of the capturing group, the result has the placeholder names at the odd indexes.
  const source = template.split(/\{\{(p\d+)\}\}/).map((part, index) => {
    if (index % 2 === 0) return part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
    names.push(part)
    return '([\\s\\S]+?)'
  })
  return { pattern: new RegExp(`^${source.join('')}$`), names }
}

let compiled: CompiledTemplate[] | undefined

/** Longest first, so that a specific message wins over a general one. */
function compiledTemplates(): CompiledTemplate[] {
  compiled ??= (Object.keys(templates) as MessageKey[])
    .map((key) => ({ key, ...templateToRegExp(templates[key]) }))
    .sort((a, b) => b.pattern.source.length - a.pattern.source.length)
  return compiled
}

export function matchDbMessage(message: string): { key: MessageKey; values: MessageValues } | null {
  const trimmed = message.trim()
  for (const { key, pattern, names } of compiledTemplates()) {
    const match = pattern.exec(trimmed)
    if (!match) continue
    const values = Object.fromEntries(names.map((name, index) => [name, match[index + 1] ?? '']))
    return { key, values }
  }
  return null
}

function inCurrentLanguage(message: string): string {
  if (!message || i18n.language === FALLBACK_LOCALE) return message
  const match = matchDbMessage(message)
  return match ? i18n.t(`dbErrors:${match.key}`, match.values) : message
}

/**
 * Returns a message of the backend in the current language, or unchanged if no template matches it.
 * Amounts are formatted as everywhere else.
 */
export const translateDbMessage = (message: string): string =>
  inCurrentLanguage(message).replace(/NT\$(\d+)/g, (_, amount) => ntd(Number(amount)))

/** Like translateDbMessage(), for any thrown value. */
export function dbErrorText(value: unknown): string {
  if (value === null || value === undefined) return ''
  const hasMessage = typeof value === 'object' && 'message' in value
  return translateDbMessage(String(hasMessage ? value.message : value))
}
