import { act, fireEvent, screen } from '@testing-library/react-native'
import { renderRouter } from 'expo-router/testing-library'
import { Text } from 'react-native'

import { useContentWidth } from '@/lib/core/screens/wideWindow'
import { i18n } from '@/lib/core/texts/i18n'
import { beginAs, people } from '@/lib/shell/fixture/members'
import { usePublicAuthDialogStore } from '@/lib/shell/publicAuthDialog'

import { AppTabs } from '@/components/shell/AppTabs'

const mockWindow = { width: 390, height: 844, scale: 1, fontScale: 1 }
jest.mock('react-native/Libraries/Utilities/useWindowDimensions', () => ({
  __esModule: true,
  default: () => mockWindow,
}))

const Screen = ({ name }: { name: string }) => <Text>{`${name} ${useContentWidth()}`}</Text>

const openTabs = (initialUrl = '/') =>
  renderRouter(
    {
      '(tabs)/_layout': AppTabs,
      '(tabs)/index': () => <Screen name="feed" />,
      '(tabs)/discover': () => <Screen name="discover" />,
      '(tabs)/compose': () => <Screen name="compose" />,
      '(tabs)/collection': () => <Screen name="collection" />,
      '(tabs)/profile': () => <Screen name="own profile" />,
    },
    { initialUrl },
  )
const press = (tab: string) => fireEvent.press(screen.getByRole('tab', { name: tab }))

beforeAll(() => i18n.changeLanguage('en'))
beforeEach(() => {
  mockWindow.width = 390
  usePublicAuthDialogStore.getState().close()
})

test('a visitor switches between the public tabs and is asked to sign in for the others', () => {
  beginAs(people.visitor)
  const app = openTabs()
  press('Search')
  expect(app.getPathname()).toBe('/discover')
  for (const [tab, target, kind] of [
    ['Post', '/(tabs)/compose', 'post'],
    ['Collection', '/(tabs)/collection', 'general'],
    ['Me', '/(tabs)/profile', 'general'],
  ] as const) {
    press(tab)
    expect(app.getPathname()).toBe('/discover')
    expect(usePublicAuthDialogStore.getState().intent).toEqual({ target, kind })
  }
})

test('a member can open every tab, and their content is gone after signing out', () => {
  beginAs(people.member)
  openTabs()
  press('Me')
  expect(screen.getByText('own profile 390')).toBeVisible()
  act(() => beginAs(people.visitor))
  expect(screen.queryByText(/own profile/)).toBeNull()
})

test('a link to a tab for members shows a visitor nothing', () => {
  beginAs(people.visitor)
  openTabs('/profile')
  expect(screen.queryByText(/own profile/)).toBeNull()
  expect(screen.queryByRole('tab')).toBeNull()
})

test.each([
  [767, 767],
  [768, 528],
  [800, 560],
  [1000, 640],
])('in a window %i points wide, the content is %i points wide', (width, content) => {
  mockWindow.width = width
  beginAs(people.visitor)
  openTabs()
  expect(screen.getByText(`feed ${content}`)).toBeVisible()
})
