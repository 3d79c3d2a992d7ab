import templates from '@/locales/zh-Hant/dbErrors.json'

import {
  dbErrorText,
  matchDbMessage,
  templateToRegExp,
  translateDbMessage,
} from '@/lib/core/texts/dbMessages'
import { i18n } from '@/lib/core/texts/i18n'

beforeEach(() => i18n.changeLanguage('en'))

test('every template recognises its own message and extracts the values', () => {
  for (const [key, template] of Object.entries(templates)) {
    const values = Object.fromEntries(
      [...template.matchAll(/\{\{(p\d)\}\}/g)].map(([, name = '']) => [name, `v-${name}`]),
    )
    const message = template.replace(/\{\{(p\d)\}\}/g, 'v-$1')
    expect(matchDbMessage(message)).toEqual({ key, values })
  }
})

test('a template matches only complete messages of its own', () => {
  const { pattern, names } = templateToRegExp('花費 {{p1}}（+$5.0）{{p2}}')
  expect(names).toEqual(['p1', 'p2'])
  expect(pattern.exec('花費 a\nb（+$5.0）c')?.slice(1)).toEqual(['a\nb', 'c'])
  expect(pattern.test('花費 a（+$5x0）c')).toBe(false)
  expect(pattern.test('花費 （+$5.0）c')).toBe(false)

  expect(matchDbMessage('群組人數已滿了')).toBeNull()
  expect(matchDbMessage('無效或未啟用的條款版本：')).toBeNull()
})

test('a rule message shows in the language of the app', () => {
  const message = ' 刊登 3f25 圖片數 7 超過上限 6 '
  expect(translateDbMessage(message)).toBe(
    'Listing 3f25 has 7 images, which exceeds the limit of 6.',
  )
  expect(translateDbMessage(' 不明 ')).toBe(' 不明 ')
  expect(translateDbMessage('')).toBe('')
  void i18n.changeLanguage('zh-Hant')
  expect(translateDbMessage(message)).toBe(message)
})

test('amounts are formatted as everywhere else', () => {
  expect(translateDbMessage('出價至少要 NT$1050')).toBe('Your bid must be at least NT$1,050.')
  void i18n.changeLanguage('zh-Hant')
  expect(translateDbMessage('出價至少要 NT$1050')).toBe('出價至少要 NT$1,050')
})

test('placeholders in a captured value are not filled in', () => {
  expect(translateDbMessage('無效或未啟用的條款版本：{{p1}}')).toBe(
    'Invalid or inactive terms version: {\u2060{p1}}',
  )
})

test.each([
  [{ message: '群組人數已滿' }, 'This group is full.'],
  ['群組人數已滿', 'This group is full.'],
  [new Error('odd'), 'odd'],
  [42, '42'],
  [undefined, ''],
])('a thrown %j becomes %j', (value, text) => expect(dbErrorText(value)).toBe(text))
