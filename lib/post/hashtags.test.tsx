import { act, renderHook } from '@testing-library/react-native'
import { useState } from 'react'

import { CATEGORIES } from '@/lib/core/categories/categories'
import { i18n } from '@/lib/core/texts/i18n'
import {
  detectCategoriesInText,
  extractTerminatedHashtags,
  extractTrailingHashtag,
  resolveHashtagToCategory,
  useHashtagCategories,
} from '@/lib/post/hashtags'

const codes = (found: { value: string }[]) => found.map((category) => category.value)

test.each([
  ['#a #b #c ', ['a', 'b', 'c']],
  ['#a#b ', []],
  ['x#a ', []],
  [`#${'字'.repeat(31)} `, []],
  [`#${'𠮷'.repeat(30)}\u3000`, ['𠮷'.repeat(30)]],
  ['#open', []],
])('the finished hashtags of %j are %j', (text, words) => {
  expect(extractTerminatedHashtags(text)).toEqual(words)
})

test('a hashtag that ends the text is trailing, not finished', () => {
  expect(extractTrailingHashtag('new kit #gunpla')).toBe('gunpla')
  expect(extractTrailingHashtag('new kit #gunpla ')).toBeNull()
})

test('a hashtag names a category by label, code or alias', () => {
  expect(
    ['黏土人', 'SHF', 'marvellegends', '暗源', 'nothing'].map(resolveHashtagToCategory),
  ).toEqual(['nendoroid', 'shf', 'marvel_legends', 'joytoy', null])
})

test.each([
  ['新的鋼彈模型 和 SHF 合照', ['shf', 'gunpla']],
  ['shfx', []],
  ['d&d night', ['dnd']],
  ['字', []],
  [null, []],
])('%j mentions %j', (text, expected) => {
  expect(codes(detectCategoriesInText(text))).toEqual(expected)
})

test('no more mentions are returned than asked for', () => {
  const everything = CATEGORIES.map((category) => category.label).join(' ')
  expect(detectCategoriesInText(everything)).toHaveLength(8)
  expect(detectCategoriesInText(everything, 3)).toHaveLength(3)
})

function captionField(start: string) {
  const added: string[] = []
  const { result } = renderHook(() => {
    const [caption, setCaption] = useState(start)
    const hashtags = useHashtagCategories(caption, setCaption, (code) => added.push(code))
    return { caption, setCaption, ...hashtags }
  })
  const type = (caption: string) =>
    act(() => {
      result.current.setCaption(caption)
      const selection = { start: caption.length, end: caption.length }
      result.current.onSelectionChange({ nativeEvent: { selection } } as never)
    })
  return { result, added, type }
}

test('suggestions follow the word at the cursor', () => {
  const { result, type } = captionField('')
  const suggested = (text: string) => {
    type(text)
    return codes(result.current.suggestions)
  }
  expect(suggested('see #j')).not.toEqual([])
  expect(suggested('see j')).toEqual([])
  expect(suggested('see jo')).toContain('joytoy')
  expect(suggested('see @joytoy')).toEqual([])
  expect(suggested('see joytoy ')).toEqual([])
})

test('a chosen suggestion replaces the word, moves the caret behind it and adds its category once', () => {
  const { result, added, type } = captionField('')
  type('my #jo')
  const joytoy = result.current.suggestions.find(({ value }) => value === 'joytoy')!
  act(() => result.current.apply(joytoy))
  expect(result.current.caption).toBe('my #暗源JOYTOY ')
  expect(result.current.selection).toEqual({ start: 13, end: 13 })
  type('my #暗源JOYTOY is here')
  expect(added).toEqual(['joytoy'])
})

test('a category is found by its name in the app’s language, and inserted by its label', async () => {
  await act(() => i18n.changeLanguage('ja'))
  const { result, added, type } = captionField('')
  type('＃ガン')
  act(() => result.current.apply(result.current.suggestions[0]!))
  expect(result.current.caption).toBe('#鋼普拉 ')
  type('#鋼普拉 ＃ゴジラ ')
  expect(added).toEqual(['gunpla', 'godzilla'])
  expect(codes(detectCategoriesInText('初めてのガンプラ'))).toEqual(['gunpla'])
  await act(() => i18n.changeLanguage('zh-Hant'))
})

test('choosing a two-word category adds no other category that its first word names', () => {
  const { result, added, type } = captionField('')
  type('#marvelleg')
  act(() => result.current.apply(result.current.suggestions[0]!))
  expect(result.current.caption).toBe('#Marvel Legends ')
  expect(added).toEqual(['marvel_legends'])
})

test.each([
  ['#Marvel Legends !', []],
  ['#Marvel !', ['marvel']],
])('the caption %j of an edited post names the categories %j', (caption, expected) => {
  expect(captionField(caption).added).toEqual(expected)
})

test('each finished hashtag counts once; one that ends the text counts on saving', () => {
  const { result, added, type } = captionField('#暗源 first #gunpla')
  expect(added).toEqual(['joytoy'])
  expect(result.current.finalize()).toEqual(['gunpla'])
  type('')
  type('#暗源 again #gunpla ')
  expect(added).toEqual(['joytoy', 'gunpla'])
  expect(result.current.finalize()).toEqual([])

  type('')
  result.current.startAnew()
  type('#gunpla once more')
  expect(added).toEqual(['joytoy', 'gunpla', 'gunpla'])
})
