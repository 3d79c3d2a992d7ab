import { fireEvent, render, screen } from '@testing-library/react-native'

import { CategoryPicker } from '@/components/core/CategoryPicker'
import { i18n } from '@/lib/core/texts/i18n'

const text = i18n.getFixedT('zh-Hant', 'categories')
const onSelect = jest.fn()
const search = (typed: string) =>
  fireEvent.changeText(screen.getByLabelText(text('searchPlaceholder')), typed)

test('pinned codes show above the list until something is searched or a group is chosen', () => {
  render(<CategoryPicker selected={[]} onSelect={onSelect} pinned={['mafex', 'mafex', 'gone']} />)
  expect(screen.getAllByText('MAFEX')).toHaveLength(2)
  search('mafex')
  expect(screen.queryByText(text('pinned'))).toBeNull()
  expect(screen.getAllByText('MAFEX')).toHaveLength(1)
  fireEvent.press(screen.getByText('MAFEX'))
  expect(onSelect).toHaveBeenLastCalledWith('mafex')

  fireEvent.press(screen.getByText(text('group.western')))
  expect(screen.getByText(text('empty'))).toBeTruthy()
  search('')
  expect(screen.queryByText(text('pinned'))).toBeNull()
  expect(screen.getByText('NECA')).toBeTruthy()
})

test('a collapsible picker opens under its bar, and selected codes can be removed above it', () => {
  render(<CategoryPicker selected={['neca', 'moz']} onSelect={onSelect} collapsible selectedRow />)
  expect(screen.queryByLabelText(text('searchPlaceholder'))).toBeNull()
  fireEvent.press(screen.getByText('MOZ STUDIO ✕'))
  expect(onSelect).toHaveBeenLastCalledWith('moz')
  fireEvent.press(screen.getByText(text('chooseSelected', { count: 2 })))
  expect(screen.getByLabelText(text('searchPlaceholder'))).toBeTruthy()
  expect(screen.getByText(text('collapse'))).toBeTruthy()
})
