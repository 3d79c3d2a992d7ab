import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'
import { Alert, AppState } from 'react-native'

import { findPostDraft, useComposeDraft } from '@/lib/compose/composeDraft'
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

function usePost(isPublishing = false) {
  const composeForm = useComposeForm('me')
  const uncertain = new Set<string>()
  const { saveDraftAndExit } = useComposeDraft({
    uid: 'me',
    composeForm,
    uncertain,
    isPublishing,
    hasPendingIntake: false,
    onSaved() {},
  })
  return { ...composeForm, saveDraftAndExit }
}
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)
const openForm = () => renderHook(usePost, { wrapper, initialProps: false })

async function leaveApp() {
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell('background'))
  await act(() => new Promise((done) => setImmediate(done)))
}

const alert = jest.spyOn(Alert, 'alert').mockImplementation()
const answer = (place: number) => act(async () => alert.mock.lastCall?.[2]?.[place]?.onPress?.())
beforeEach(() => {
  alert.mockClear()
  jest.mocked(AppState.addEventListener).mockClear()
  useSessionStore.setState({ session: { user: { id: 'me' } } as never })
})
afterAll(() => queryClient.clear())

test('a saved draft can be discarded even if it is empty', async () => {
  await saveDraft('post', 'me', EMPTY_FORM)
  openForm()
  await waitFor(() => expect(alert).toHaveBeenCalled())
  await answer(0)
  await waitFor(async () => expect(await loadDraft('post', 'me')).toBeNull())
})

test('what was added to a saved draft before Android ended the app is discarded with it', async () => {
  const draftRecord = await saveDraft('post', 'me', { ...EMPTY_FORM, caption: 'Saved' })
  await saveDraft('post:1', 'me', { ...EMPTY_FORM, caption: 'Saved, and more', draftRecord })
  openForm()
  await waitFor(() => expect(alert).toHaveBeenCalled())
  await answer(0)
  await waitFor(async () => expect(await findPostDraft('me')).toBeNull())
})

test('a post is offered again if its form is closed while it is being published', async () => {
  const { result, rerender, unmount } = openForm()
  act(() => result.current.change({ caption: 'Sent' }))
  rerender(true)
  unmount()
  const next = openForm()
  await waitFor(() => expect(alert).toHaveBeenCalled())
  await answer(1)
  expect(next.result.current.form.caption).toBe('Sent')
  next.unmount()
})

test('two posts that Android has ended and a saved draft are offered one after the other', async () => {
  const posts = [openForm(), openForm()]
  await act(async () =>
    posts.forEach(({ result }, i) => result.current.change({ caption: `${i}` })),
  )
  await saveDraft('post', 'me', { ...EMPTY_FORM, caption: 'Saved' })
  // One of them is just being saved: its member is asked whether it may replace the draft.
  act(() => posts[0]!.result.current.saveDraftAndExit())
  await waitFor(() => expect(alert).toHaveBeenCalled())
  await leaveApp()
  posts.forEach(({ unmount }) => unmount())

  const offered = []
  for (const place of [1, 1, 0]) {
    alert.mockClear()
    const { result, unmount } = openForm()
    await waitFor(() => expect(alert).toHaveBeenCalled())
    offered.push((await findPostDraft('me'))?.data.caption)
    await answer(place)
    if (place) expect(result.current.form.caption).toBe(offered.at(-1))
    unmount()
  }
  expect(offered.sort()).toEqual(['0', '1', 'Saved'])
  expect(await findPostDraft('me')).toBeNull()
})
