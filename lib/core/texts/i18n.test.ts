/*
 * Exercises the shared `i18n` instance and the plural rules it relies on. The instance is set up
 * when the module is imported, so the first test can read texts without waiting. Later tests
 * switch its language, and the last one briefly removes a global, so each change has to be undone
 * for the tests that follow.
 */
import { renderHook } from '@testing-library/react-native'
import { useTranslation } from 'react-i18next'

import { i18n, neutralizeTemplates } from '@/lib/core/texts/i18n'
import { ensurePluralRules, MiniPluralRules } from '@/lib/core/texts/pluralRules'

afterEach(() => i18n.changeLanguage('zh-Hant'))

test('texts are available at once, in Chinese', () => {
  expect(i18n.t('action.cancel')).toBe('取消')
  const { result } = renderHook(() => useTranslation('errors'))
  expect(result.current.t('network')).toBe(i18n.t('errors:network'))
})

test('a text that a language lacks is taken from Chinese', async () => {
  // Only the Chinese catalog gets this key, so the English lookup has to fall back. The cast below
  // satisfies the type-checked keys, which don't know it.
  i18n.addResource('zh-Hant', 'common', 'onlyHere', '只有中文')
  await i18n.changeLanguage('en')
  expect(i18n.t('onlyHere' as 'action.cancel')).toBe('只有中文')
})

test('the plural form follows the rules of the language', async () => {
  const texts = () => [1, 2].map((count) => i18n.t('compose:skippedDup', { count }))
  await i18n.changeLanguage('en')
  const [one, two] = texts()
  // With the number made equal, a remaining difference must come from the wording, so English
  // really used two forms.
  expect(one?.replace('1', '2')).not.toBe(two)
  await i18n.changeLanguage('ja')
  const [ichi, ni] = texts()
  // Japanese has one form, so the two texts differ in nothing but the number.
  expect(ichi?.replace('1', '2')).toBe(ni)
})

test('an inserted value shows as typed', () => {
  expect(neutralizeTemplates('{{{{a}}')).toBe('{\u2060{{\u2060{a}}')
  expect(neutralizeTemplates(42)).toBe('42')
  // The value combines a placeholder, HTML characters and a nesting call. Only the double brace
  // may change: the custom `escape` replaces HTML escaping, and `$t(` has to stay literal.
  const email = '{{email}} <b>&"$t(errors:network)'
  expect(i18n.t('auth:signIn.codePrompt', { email })).toContain(
    '{\u2060{email}} <b>&"$t(errors:network)',
  )
})

test.each([
  ['en-US', undefined, 1, 'one'],
  ['en', undefined, 1.5, 'other'],
  [['EN-gb'], undefined, 1, 'one'],
  [undefined, undefined, 1, 'one'],
  [[], undefined, 0, 'other'],
  ['en', { type: 'ordinal' }, 1, 'other'],
  ['ja', undefined, 1, 'other'],
])('plural rules of %j (%j) for %d', (locales, options, n, category) => {
  const rules = new MiniPluralRules(locales, options)
  expect(rules.select(n)).toBe(category)
  expect(rules.resolvedOptions().pluralCategories).toContain(category)
})

test('the plural rules of the platform are kept, and missing ones installed once', () => {
  const own = Intl.PluralRules
  expect(ensurePluralRules()).toBe(false)
  expect(Intl.PluralRules).toBe(own)
  try {
    delete (Intl as { PluralRules?: unknown }).PluralRules
    expect(ensurePluralRules()).toBe(true)
    // The second call finds the replacement in place and reports that it installed nothing.
    expect(ensurePluralRules()).toBe(false)
    expect(new Intl.PluralRules('en').select(1)).toBe('one')
  } finally {
    // Runs even if an assertion fails, so that the global isn't left missing or replaced.
    Object.defineProperty(Intl, 'PluralRules', { value: own, configurable: true, writable: true })
  }
})
