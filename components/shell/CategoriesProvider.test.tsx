import AsyncStorage from '@react-native-async-storage/async-storage'
import { act, renderHook, waitFor } from '@testing-library/react-native'

import { CategoriesProvider } from '@/components/shell/CategoriesProvider'
import {
  commitMergedCategories,
  getCategories,
  labelOf,
  STATIC_CATEGORIES,
  useCategories,
} from '@/lib/core/categories/categoryStore'
import { i18n } from '@/lib/core/texts/i18n'

const mockRead = jest.fn()
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: { from: () => ({ select: () => ({ eq: () => mockRead() }) }) },
}))

const row = (code: string, sort_order: number | null, label = code) => ({
  code,
  label,
  region: 'jp',
  color_hex: null,
  sort_order,
})
const added = (list: readonly { value: string }[]) => list.slice(124).map(({ value }) => value)

beforeEach(async () => {
  await AsyncStorage.clear()
  commitMergedCategories(STATIC_CATEGORIES)
})
afterEach(() => i18n.changeLanguage('zh-Hant'))

const provide = () => renderHook(useCategories, { wrapper: CategoriesProvider }).result

test('categories from the backend are added after the built-in ones, and cached', async () => {
  const rows = [row('late', 5), row('mn', 1, 'renamed'), row('modonghe', 1), row('early', null)]
  mockRead.mockResolvedValue({ data: rows, error: null })
  const result = provide()
  await waitFor(() => expect(result.current.remote).toBe('ok'))
  expect(added(result.current.categories)).toEqual(['early', 'late'])
  expect(getCategories()).toBe(result.current.categories)
  expect(labelOf('mn')).toBe('摩動核')
  expect(JSON.parse((await AsyncStorage.getItem('@categories_cache'))!)).toEqual(rows)
})

test('the cached list is used while the backend fails, and a retry shows as pending', async () => {
  await AsyncStorage.setItem('@categories_cache', JSON.stringify([row('kept', 1)]))
  mockRead.mockResolvedValue({ data: null, error: { message: 'down' } })
  const result = provide()
  await waitFor(() => expect(result.current.remote).toBe('error'))
  expect(result.current.ready).toBe(true)
  expect(added(result.current.categories)).toEqual(['kept'])

  mockRead.mockResolvedValue({ data: [], error: null })
  act(() => result.current.reload())
  expect(result.current.remote).toBe('pending')
  await waitFor(() => expect(result.current.remote).toBe('ok'))
  expect(added(result.current.categories)).toEqual([])

  mockRead.mockRejectedValue(new Error('offline'))
  await act(async () => result.current.reload())
  expect(result.current.remote).toBe('ok')
})

test('a corrupt cache is ignored', async () => {
  await AsyncStorage.setItem('@categories_cache', '{"rows":1}')
  mockRead.mockResolvedValue({ data: null, error: { message: 'down' } })
  const result = provide()
  await waitFor(() => expect(result.current.remote).toBe('error'))
  expect(result.current.categories).toBe(STATIC_CATEGORIES)
})

test('labels are translated if the language has a name for the code', async () => {
  expect(labelOf('modonghe')).toBe('摩動核')
  await i18n.changeLanguage('en')
  expect(['nendoroid', 'mafex', 'unknown_code'].map(labelOf)).toEqual([
    'Nendoroid',
    'MAFEX',
    'unknown_code',
  ])
})
