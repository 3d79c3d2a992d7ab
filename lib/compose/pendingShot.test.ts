import AsyncStorage from '@react-native-async-storage/async-storage'
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { Directory } from 'expo-file-system'
import { createElement, type ReactNode } from 'react'
import { Alert, AppState, Image } from 'react-native'

import { useComposeDraft } from '@/lib/compose/composeDraft'
import { useComposeForm } from '@/lib/compose/composeForm'
import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session/session'
import { useListingForm } from '@/lib/market/listingForm'
import { usePublishListings } from '@/lib/market/publishListings'

jest.mock('expo-router', () => ({
  useIsFocused: () => true,
  useFocusEffect: (run: () => void) => jest.requireActual('react').useEffect(run, [run]),
  useNavigation: () => ({}),
}))
jest.mock('@/lib/core/screens/replaceScreen', () => ({ useReplaceScreen: jest.fn() }))

/** The sizes of the picker's files. */
const mockFiles: Record<string, number> = { picked: 9, cancelled: 0 }
jest.mock('expo-file-system', () => {
  class File {
    uri: string
    constructor(uri: string) {
      this.uri = uri
    }
    get size() {
      return mockFiles[this.uri]
    }
  }
  const Directory = class {
    list() {
      return Object.keys(mockFiles).map((uri) => new File(uri))
    }
  }
  return { File, Directory, Paths: {} }
})
jest.mock('expo-image-picker', () => ({
  requestCameraPermissionsAsync: async () => ({ granted: true }),
  launchCameraAsync() {
    mockFiles.shot = 0
    return new Promise(() => {})
  },
}))

function usePost() {
  const composeForm = useComposeForm('me')
  const uncertain = new Set<string>()
  const flags = { isPublishing: false, hasPendingIntake: false }
  useComposeDraft({ uid: 'me', composeForm, uncertain, ...flags, onSaved() {} })
  const write = () => composeForm.change({ caption: 'Typed' })
  return { pick: composeForm.media.openPicker, photos: composeForm.form.imgs, write }
}
function useListing() {
  const state = useListingForm({})
  usePublishListings(state)
  const { key, images } = state.form.items[0]!
  const write = () => state.change({ desc: 'Typed' })
  return { pick: () => state.photos.pick(key), photos: images, write }
}
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)

afterAll(() => queryClient.clear())

test.each([
  ['post', usePost, 0],
  ['listing', useListing, 1],
])('a %s gets the photo taken while Android ended the app', async (_, useForm, questions) => {
  useSessionStore.setState({ session: { user: { id: 'me' } } as never })
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const answer = (place: number) => act(async () => alert.mock.lastCall?.[2]?.[place]?.onPress?.())
  const { result, unmount } = renderHook(useForm, { wrapper })
  act(() => result.current.pick())
  await answer(0)
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell('background'))
  await act(() => new Promise((done) => setImmediate(done)))
  unmount()

  mockFiles.shot = 9
  const measure = (_uri: string, done?: (width: number, height: number) => void) =>
    void setImmediate(() => done?.(4, 3))
  jest.spyOn(Image, 'getSize').mockImplementation(measure as typeof Image.getSize)
  alert.mockClear()
  const next = renderHook(useForm, { wrapper }).result
  await waitFor(() => expect(alert).toHaveBeenCalledTimes(questions))
  await answer(1)
  await waitFor(() => expect(next.current.photos).toMatchObject([{ uri: 'shot', width: 4 }]))
  expect(alert).toHaveBeenCalledTimes(questions)
})

test('a post is kept while its first photo is picked, when the picker has no folder yet', async () => {
  await AsyncStorage.clear()
  jest.mocked(AppState.addEventListener).mockClear()
  const { result } = renderHook(usePost, { wrapper })
  act(() => result.current.write())
  act(() => result.current.pick())
  jest.spyOn(Directory.prototype, 'list').mockImplementation(() => {
    throw new Error('no such folder')
  })
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell('background'))
  await waitFor(async () => expect(await AsyncStorage.getAllKeys()).toHaveLength(1))
})
