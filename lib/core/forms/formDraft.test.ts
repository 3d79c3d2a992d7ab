import AsyncStorage from '@react-native-async-storage/async-storage'
import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'
import { Alert } from 'react-native'

import { filterAliveImageUris } from '@/lib/core/forms/draftImages'
import { loadDraft, saveDraft } from '@/lib/core/forms/drafts'
import { useFormDraft } from '@/lib/core/forms/formDraft'
import { queryClient } from '@/lib/core/queryClient'

jest.mock('@react-native-async-storage/async-storage', () =>
  jest.requireActual('@react-native-async-storage/async-storage/jest/async-storage-mock'),
)
const mockRouter = { back: jest.fn() }
jest.mock('expo-router', () => ({
  router: { canGoBack: () => true, back: () => mockRouter.back() },
  useNavigation: () => ({ isFocused: () => true }),
}))
jest.mock('@/lib/core/forms/draftImages', () => ({
  persistDraftImage: jest.fn(async (_kind, _owner, uri: string) => `${uri}-copy`),
  gcDraftImages: jest.fn(),
  filterAliveImageUris: jest.fn((uris: string[]) => new Set(uris)),
}))

interface Form {
  title: string
  photos: string[]
}

let form: Form
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)
const openForm = () =>
  renderHook(
    () =>
      useFormDraft<Form>('listing', {
        read: () => form,
        apply: (data) => (form = { title: '', photos: [], ...data }),
        mapPhotos: (data, change) => ({
          ...data,
          photos: data.photos?.flatMap((uri) => change(uri) ?? []),
        }),
        texts: {
          found: { title: 'Found', body: '', resume: 'Continue', discard: 'Discard' },
          saved: 'Saved',
          photosLost: (count) => ({ title: `${count} lost`, body: '' }),
        },
      }),
    { wrapper },
  ).result

const alert = jest.spyOn(Alert, 'alert').mockImplementation()
const answer = (text: string) =>
  act(() => {
    alert.mock.lastCall?.[2]?.find((button) => button.text === text)?.onPress?.()
  })

beforeEach(async () => {
  await AsyncStorage.clear()
  alert.mockClear()
  mockRouter.back.mockClear()
  form = { title: 'Typed', photos: ['a', 'b'] }
})

test('a saved form comes back, less the photos that the system cleared meanwhile', async () => {
  const draft = openForm()
  act(() => draft.current.saveAndLeave())
  await waitFor(() => expect(mockRouter.back).toHaveBeenCalledTimes(1))

  form = { title: '', photos: [] }
  jest.mocked(filterAliveImageUris).mockReturnValueOnce(new Set(['b-copy']))
  openForm()
  await waitFor(() => expect(alert).toHaveBeenCalled())
  answer('Continue')
  expect(form).toEqual({ title: 'Typed', photos: ['b-copy'] })
  expect(alert.mock.lastCall?.[0]).toBe('1 lost')
})

test('a discarded draft is gone, and what the form holds stays', async () => {
  await saveDraft('listing', 'anon', { title: 'Old' })
  openForm()
  await waitFor(() => expect(alert).toHaveBeenCalled())
  answer('Discard')
  await waitFor(async () => expect(await loadDraft('listing', 'anon')).toBeNull())
  expect(form.title).toBe('Typed')
})

test('sending removes the draft that was there, not one that was saved meanwhile', async () => {
  const now = jest.spyOn(Date, 'now').mockReturnValue(1)
  await saveDraft('listing', 'anon', { title: 'Sent' })
  const draft = openForm()
  await draft.current.beginSending()()
  expect(await loadDraft('listing', 'anon')).toBeNull()

  await saveDraft('listing', 'anon', { title: 'Sent' })
  const removeSent = draft.current.beginSending()
  await loadDraft('listing', 'anon')
  now.mockReturnValue(2)
  await saveDraft('listing', 'anon', { title: 'Newer' })
  await removeSent()
  expect((await loadDraft('listing', 'anon'))?.data).toEqual({ title: 'Newer' })
  now.mockRestore()
})
