import { act, fireEvent } from '@testing-library/react-native'
import { router } from 'expo-router'
import { renderRouter, screen } from 'expo-router/testing-library'
import { DeviceEventEmitter, Text } from 'react-native'

import { useDiscoverControls } from '@/lib/feed/discoverControls'
import { rememberCategorySource } from '@/lib/feed/discoverEntry'

const pressSystemBack = () => act(() => DeviceEventEmitter.emit('hardwareBackPress'))

function Discover() {
  const { searchTerm, backToPost, changeSort, changeQ } = useDiscoverControls()
  return (
    <>
      <Text>{`searches ${searchTerm || 'nothing'}`}</Text>
      {backToPost && <Text onPress={backToPost}>back to the post</Text>}
      <Text onPress={() => changeSort('new')}>newest</Text>
      <Text onPress={() => changeQ('ro')}>type</Text>
      <Text onPress={() => changeQ('r')}>erase</Text>
    </>
  )
}

const openDiscover = (initialUrl: string) =>
  renderRouter({ discover: Discover, 'post/[id]': () => <Text>the post</Text> }, { initialUrl })

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test('Discover leads back to the post that opened it, also with the system back button', () => {
  rememberCategorySource({ code: '1/12', kind: 'scale', postId: 'p1' })
  const app = openDiscover('/discover?scale=1%2F12')
  expect(screen.getByText('back to the post')).toBeVisible()
  pressSystemBack()
  expect(app.getPathname()).toBe('/post/p1')
})

test('the link back to the post disappears once a control is used', () => {
  rememberCategorySource({ code: 'figma', postId: 'p1' })
  const app = openDiscover('/discover?category=figma')
  fireEvent.press(screen.getByText('newest'))
  expect(screen.queryByText('back to the post')).toBeNull()
  expect(app.getSearchParams()).toEqual({})
})

test('parameters that another one overrides are removed from the route', () => {
  const app = openDiscover('/discover?scale=1%2F12&category=figma&pick=category')
  expect(app.getSearchParams()).toEqual({ scale: '1/12' })
})

test('there is no link back to a post that opened Discover with another filter', () => {
  rememberCategorySource({ code: 'figma', postId: 'p1' })
  openDiscover('/discover?scale=1%2F12')
  expect(screen.queryByText('back to the post')).toBeNull()
})

test('a search waits for a pause and for two letters; a tag does not', () => {
  openDiscover('/discover')
  fireEvent.press(screen.getByText('type'))
  act(() => jest.advanceTimersByTime(599))
  expect(screen.getByText('searches nothing')).toBeVisible()
  act(() => jest.advanceTimersByTime(1))
  expect(screen.getByText('searches ro')).toBeVisible()
  fireEvent.press(screen.getByText('erase'))
  act(() => jest.advanceTimersByTime(600))
  expect(screen.getByText('searches nothing')).toBeVisible()

  act(() => router.navigate('/discover?tag=%23cat'))
  expect(screen.getByText('searches #cat')).toBeVisible()
})
