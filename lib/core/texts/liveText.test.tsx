/*
 * Checks that text from `useLiveText` is computed again when the language or the list of
 * categories changes. `Label` caches by function identity, so it can show a new text only if the
 * hook hands it a new function.
 */
import { act, render, screen } from '@testing-library/react-native'
import { Text } from 'react-native'

import {
  CategoriesContext,
  commitMergedCategories,
  labelOf,
  mergeCategories,
} from '@/lib/core/categories/categoryStore'
import { i18n } from '@/lib/core/texts/i18n'
import { useLiveText } from '@/lib/core/texts/liveText'

// Behaves like a component compiled by the React Compiler: computes the text again only for a new
// function.
const cache = new Map<unknown, string>()
function Label({ code }: { code: string }) {
  const nameOf = useLiveText(labelOf)
  if (!cache.has(nameOf)) cache.set(nameOf, nameOf(code))
  return <Text>{cache.get(nameOf)}</Text>
}

afterEach(() => i18n.changeLanguage('zh-Hant'))

test('a rendered label follows the language', async () => {
  render(<Label code="nendoroid" />)
  expect(screen.getByText('黏土人')).toBeTruthy()
  // `act` waits for the language change and the render it causes before the text is checked.
  await act(() => i18n.changeLanguage('en'))
  expect(screen.getByText('Nendoroid')).toBeTruthy()
})

test('a rendered label follows the list of categories', () => {
  // Commits the list before rendering and passes the same list through the context.
  const withList = (categories: ReturnType<typeof mergeCategories>) => {
    commitMergedCategories(categories)
    return (
      <CategoriesContext value={{ categories, ready: true, remote: 'ok', reload: () => {} }}>
        <Label code="new_maker" />
      </CategoriesContext>
    )
  }
  const row = { code: 'new_maker', label: '新廠', region: 'cn', color_hex: null, sort_order: 0 }
  render(withList(mergeCategories([])))
  expect(screen.getByText('new_maker')).toBeTruthy()
  // The same `Label` stays mounted with the same code, so only a new function can replace the
  // cached 'new_maker'.
  screen.rerender(withList(mergeCategories([row])))
  expect(screen.getByText('新廠')).toBeTruthy()
})
