import {
  checkCategoryCode,
  customTagSearchTerm,
  openCategoryFromPost,
  readCategoryParam,
  readPickParam,
  readQueryParam,
  readScaleParam,
  takeCategorySource,
} from '@/lib/feed/discoverEntry'

test.each([
  [readQueryParam, ' #鋼彈 ', '#鋼彈'],
  [readQueryParam, ['first', 'second'], 'first'],
  [readQueryParam, 'a', undefined],
  [readQueryParam, 'a'.repeat(128), 'a'.repeat(128)],
  [readQueryParam, 'a'.repeat(129), undefined],
  [readQueryParam, 'two words', undefined],
  [readQueryParam, 'two\u3000words', undefined],
  [readQueryParam, 'bell\u0007', undefined],
  [readQueryParam, 12, undefined],
  [readScaleParam, '1/12', '1/12'],
  [readScaleParam, ' 1/12', undefined],
  [readScaleParam, '1/13', undefined],
  [readCategoryParam, ' figma ', 'figma'],
  [readCategoryParam, 'x', 'x'],
  [readCategoryParam, 'a/b', undefined],
  [readCategoryParam, 'a\\b', undefined],
  [readCategoryParam, 'a b', undefined],
  [readCategoryParam, 'a'.repeat(65), undefined],
  [readCategoryParam, '  ', undefined],
  [readPickParam, 'category', 'category'],
  [readPickParam, 'Category', undefined],
  [readPickParam, [], undefined],
])('%p reads %j as %j', (read, value, expected) => {
  expect(read(value)).toBe(expected)
})

test('a custom tag is searched for with one "#"', () => {
  expect(['tag', '#tag', '##t#g'].map(customTagSearchTerm)).toEqual(['#tag', '#tag', '#t#g'])
})

test('a category is unknown only once the list has been read', () => {
  const check = (code: string) =>
    (['pending', 'ok', 'error'] as const).map((remote) =>
      checkCategoryCode(code, [{ value: 'figma' }], remote),
    )
  expect(check('figma')).toEqual(['valid', 'valid', 'valid'])
  expect(check('nothing')).toEqual(['pending', 'invalid', 'error'])
})

test('the way back to a post is kept for one visit, and only if Discover was opened', () => {
  const source = { code: 'figma', postId: 'post' }
  expect(openCategoryFromPost(() => true, source)).toBe(true)
  expect(openCategoryFromPost(() => false, { ...source, postId: 'other' })).toBe(false)
  expect(takeCategorySource()).toEqual(source)
  expect(takeCategorySource()).toBeUndefined()
})
