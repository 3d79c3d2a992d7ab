import {
  approxSubstringDistance,
  CATEGORIES,
  CATEGORY_ALIASES,
  categoryDisplayGroup,
  expandSearchTerm,
  filterCategories,
  filterCategoriesByDisplayGroup,
  isRetiredCategory,
  resolveCategoryAlias,
  resolveRetiredCategory,
  TERM_ALIASES,
} from '@/lib/core/categories/categories'
import { i18n } from '@/lib/core/texts/i18n'

const codes = (query: string, list?: readonly { value: string; label: string }[]) =>
  filterCategories(query, null, list).map((category) => category.value)

test('the tables are complete and every alias leads to a category', () => {
  expect([CATEGORIES.length, CATEGORY_ALIASES.size, TERM_ALIASES.size]).toEqual([124, 433, 48])
  const known = new Set(CATEGORIES.map((category) => category.value))
  expect(known.size).toBe(124)
  expect([...CATEGORY_ALIASES.values()].filter((code) => !known.has(code))).toEqual([])
})

test.each([
  ['暗源', ['joytoy']],
  ['戰錘', ['warhammer40k', 'warhammer_fantasy']],
  ['星戰', ['sw_black', 'star_wars']],
  ['mar', ['marvel_legends', 'marvel']],
  ['Marvel Legends', ['marvel_legends']],
  ['marvel-legends', ['marvel_legends']],
  ['nendroid', ['nendoroid']],
  ['joytyo', ['joytoy']],
  ['gundam', []],
  ['Ω', []],
])('searching %s finds %j', (query, expected) => {
  expect(codes(query)).toEqual(expected)
})

test.each([
  ['ガンプラ', ['gunpla']],
  ['ｶﾞﾝﾌﾟﾗ', ['gunpla']],
  ['ＭＥＴＡＬ　ＢＵＩＬＤ', ['metal_build']],
  ['スターウォーズ', ['sw_black', 'star_wars']],
])('in Japanese, searching %s finds %j', async (query, expected) => {
  await i18n.changeLanguage('ja')
  expect(codes(query)).toEqual(expected)
  await i18n.changeLanguage('zh-Hant')
})

test('similar names are sorted by closeness, and looked for only without a given list', () => {
  const similar = codes('figam')
  expect(similar).toHaveLength(12)
  expect(similar.slice(0, 3)).toEqual(['figma', 'shf', 'rkf'])
  expect(codes('figam', [...CATEGORIES])).toEqual([])
})

test('a blank search lists everything; a region or group limits any search', () => {
  expect(codes('  ')).toEqual(CATEGORIES.map((category) => category.value))
  expect(filterCategories('', 'us')).toHaveLength(15)
  const added = { value: 'new_maker', label: 'New', region: 'jp' }
  expect(filterCategoriesByDisplayGroup('new', 'asia', [added])).toEqual([added])
  expect(filterCategoriesByDisplayGroup('new', 'western', [added])).toEqual([])
})

test('aliases, retired codes and title words resolve', () => {
  expect(resolveCategoryAlias(' S.H. Figuarts ')).toBe('shf')
  expect(resolveCategoryAlias('constructor')).toBeNull()
  expect(['ゴジラ', 'Dungeons & Dragons'].map(resolveCategoryAlias)).toEqual(['godzilla', 'dnd'])
  expect([resolveRetiredCategory('modonghe'), resolveRetiredCategory('mn')]).toEqual(['mn', 'mn'])
  expect(isRetiredCategory('MODONGHE')).toBe(false)
  expect(expandSearchTerm('Jujutsu Kaisen')).toEqual(['咒術迴戰'])
  expect(expandSearchTerm('One-Piece')).toEqual(['航海王'])
  expect(expandSearchTerm('toString')).toEqual([])
})

test.each([
  ['hottoys', undefined, 'asia'],
  ['threea', undefined, 'other'],
  ['new_maker', 'jp', 'asia'],
  ['new_maker', undefined, 'other'],
])('%s of region %s is shown under %s', (code, region, group) => {
  expect(categoryDisplayGroup(code, region)).toBe(group)
})

test.each([
  ['toy', 'joytoys', 0],
  ['abc', 'acb', 1],
  ['abc', '', 3],
  ['', 'anything', 0],
])('the distance from %j to the closest part of %j is %i', (pattern, text, distance) => {
  expect(approxSubstringDistance(pattern, text)).toBe(distance)
})
