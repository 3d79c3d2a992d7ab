import { checkCategoryCode } from '@/lib/feed/discoverEntry'
import {
  applyEntry,
  chooseCategory,
  INITIAL_DISCOVER,
  paramsToRemove,
  readEntry,
  releaseEntry,
  searchTermOf,
  type DiscoverParams,
  type DiscoverState,
} from '@/lib/feed/discoverState'

const LISTED = [{ value: 'figma' }]
/** What an earlier visit left behind. */
const used: DiscoverState = {
  ...INITIAL_DISCOVER,
  searchText: 'robot',
  mode: 'users',
  sort: 'hot',
  cat: 'gunpla',
  scale: '1/6',
  scaleExpanded: true,
}

const enter = (
  params: DiscoverParams,
  state = used,
  remote: Parameters<typeof checkCategoryCode>[2] = 'ok',
) => applyEntry(state, readEntry(params), (code) => checkCategoryCode(code, LISTED, remote))

const posts: Partial<DiscoverState> = {
  mode: 'posts',
  sort: 'random',
  scaleExpanded: false,
  entryActive: true,
}

test.each<[string, DiscoverParams, Partial<DiscoverState>]>([
  ['a tag', { tag: '#cat' }, { ...posts, searchText: '#cat', cat: null, scale: null }],
  ['a scale', { scale: '1/12' }, { ...posts, searchText: '', cat: null, scale: '1/12' }],
  ['a category', { category: 'figma' }, { ...posts, cat: 'figma', filterSource: 'chip' }],
  ['a tag, ignoring the rest', { tag: '#cat', scale: '1/12', pick: 'category' }, { open: false }],
  [
    'a category that does not exist',
    { category: 'nosuch' },
    { cat: null, entryActive: false, unknownCategoryNotice: true },
  ],
  [
    'the picker, and not the category beside it',
    { category: 'figma', pick: 'category' },
    { open: true, cat: null, searchText: '', entryActive: false, pickerFromHomeCard: true },
  ],
  ['no new filter if none is valid', { scale: '1/13', category: 'a b' }, used],
])('the route opens Discover with %s', (_, params, expected) => {
  expect(enter(params)).toMatchObject(expected)
})

test('a category waits until the category list is loaded, and then counts as chosen once', () => {
  const waiting = enter({ category: 'new' }, used, 'pending')
  expect(waiting).toMatchObject({ cat: null, pendingCategory: 'new' })
  expect(enter({ category: 'new' }, waiting, 'error')).toBe(waiting)

  const found = applyEntry(waiting, readEntry({ category: 'new' }), () => 'valid')
  expect(found).toMatchObject({ cat: 'new', pendingCategory: null, entryActive: true })
  expect(found.filterSeq).toBeGreaterThan(waiting.filterSeq)
  expect(applyEntry(found, readEntry({ category: 'new' }), () => 'valid')).toBe(found)
})

test('the same chip takes effect again only after a control has been used', () => {
  const params = { category: 'figma' }
  const entered = enter(params)
  expect(paramsToRemove(params, readEntry(params), entered)).toEqual([])

  const sorted: DiscoverState = { ...releaseEntry(entered), sort: 'new' }
  expect(enter(params, sorted).sort).toBe('new')
  expect(paramsToRemove(params, readEntry(params), sorted)).toEqual(['category'])
  expect(enter(params, enter({}, sorted)).sort).toBe('random')
})

test.each<[DiscoverParams, string[]]>([
  [
    { tag: '#cat', category: 'figma', scale: '1/12', pick: 'category' },
    ['category', 'scale', 'pick'],
  ],
  [{ scale: '1/12', category: 'figma' }, ['category']],
  [{ pick: 'category' }, ['pick']],
  [{ scale: 'huge' }, ['scale']],
])('of the parameters %j, these are removed: %j', (params, gone) => {
  expect(paramsToRemove(params, readEntry(params), enter(params))).toEqual(gone)
})

test('a category picked after the home card opened the picker is marked as such once', () => {
  const picked = chooseCategory(enter({ pick: 'category' }), 'figma')
  expect(picked).toMatchObject({ cat: 'figma', filterSource: 'home_card' })
  expect(chooseCategory(picked, null)).toMatchObject({ cat: null, filterSource: 'picker' })
})

test.each<[string, Partial<DiscoverState>, string, string]>([
  ['the text at the last pause in typing', { searchText: 'robots' }, 'robot', 'robot'],
  ['nothing for one letter', { searchText: 'r' }, 'r', ''],
  ['a tag at once', { searchText: '#cat', entryQuery: '#cat', entryActive: true }, '', '#cat'],
  ['no text from before the route set a filter', { entryActive: true }, 'robot', ''],
])('searches for %s', (_, state, settled, term) => {
  expect(searchTermOf({ ...INITIAL_DISCOVER, ...state }, settled)).toBe(term)
})
