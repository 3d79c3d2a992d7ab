import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'
import { Alert, AppState } from 'react-native'

import { clearPublishedDraft, useComposeDraft } from '@/lib/compose/composeDraft'
import { EMPTY_FORM, useComposeForm } from '@/lib/compose/composeForm'
import { loadDraft, saveDraft } from '@/lib/core/forms/drafts'
import { queryClient } from '@/lib/core/queryClient'
import { useSessionStore } from '@/lib/core/session/session'

jest.mock('expo-crypto', () => ({
  CryptoDigestAlgorithm: {},
  digestStringAsync: async (_algorithm: string, text: string) => text,
}))
jest.mock('expo-router', () => ({
  useIsFocused: () => true,
  useFocusEffect: (run: () => void) => jest.requireActual('react').useEffect(run, [run]),
}))

function usePost() {
  const composeForm = useComposeForm('me')
  const uncertain = new Set<string>()
  const { saveDraftAndExit } = useComposeDraft({
    uid: 'me',
    composeForm,
    uncertain,
    suspended: false,
    onSaved() {},
  })
  return { ...composeForm, saveDraftAndExit }
}
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)

async function leaveApp() {
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell('background'))
  await act(() => new Promise((done) => setImmediate(done)))
}

const alert = jest.spyOn(Alert, 'alert').mockImplementation()
beforeEach(() => {
  alert.mockClear()
  jest.mocked(AppState.addEventListener).mockClear()
  useSessionStore.setState({ session: { user: { id: 'me' } } as never })
})
afterAll(() => queryClient.clear())

test('a post is no draft once it was published in the background with a pasted link', async () => {
  const { result } = renderHook(usePost, { wrapper })
  await act(async () => {
    result.current.change({ caption: 'Live', vidInput: 'https://youtu.be/abcdefghijk' })
  })
  await leaveApp()
  expect(await loadDraft('post', 'me')).not.toBeNull()

  const { form, media } = result.current
  const published = { ...form, vids: media.submittedVids(), vidInput: '' }
  await clearPublishedDraft('me', published, null)
  expect(await loadDraft('post', 'me')).toBeNull()
})

test('a saved draft can be discarded even if it is empty', async () => {
  await saveDraft('post', 'me', EMPTY_FORM)
  renderHook(usePost, { wrapper })
  await waitFor(() => expect(alert).toHaveBeenCalled())
  await act(async () => alert.mock.lastCall?.[2]?.[0]?.onPress?.())
  await waitFor(async () => expect(await loadDraft('post', 'me')).toBeNull())
})

test('a post is kept while its member is asked whether it may replace another draft', async () => {
  const { result } = renderHook(usePost, { wrapper })
  await act(async () => result.current.change({ caption: 'Second' }))
  await saveDraft('post', 'me', { ...EMPTY_FORM, caption: 'First' })
  act(() => result.current.saveDraftAndExit())
  await waitFor(() => expect(alert).toHaveBeenCalled())
  await leaveApp()
  expect(await loadDraft('post', 'me')).toMatchObject({ data: { caption: 'Second' } })
})
