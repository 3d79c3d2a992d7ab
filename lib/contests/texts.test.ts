import { pickText } from '@/lib/contests/texts'
import { localizedText } from '@/lib/core/backend/translatedColumns'

test.each([
  [{ ja: 'A' }, 'zh-Hant', 'A'],
  [{ 'zh-Hant': ' ', en: 'B', ja: 'C' }, 'zh-Hant', 'B'],
  [{ en: 'B', ja: 'C' }, 'ja-JP', 'C'],
  [{}, 'en', ''],
])('the text in %j for a reader of %s', (texts, language, text) => {
  expect(pickText(texts, language)).toBe(text)
})

test('a translated column replaces the plain one only for readers of its language', () => {
  expect(localizedText({ ja: 'A' }, 'F', 'zh-Hant')).toBe('F')
  expect(localizedText({ ja: 'A' }, 'F', 'ja-JP')).toBe('A')
  expect(localizedText({ ja: ' ' }, null, 'ja')).toBeNull()
})
