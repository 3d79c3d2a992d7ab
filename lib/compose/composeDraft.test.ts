import { QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook } from '@testing-library/react-native'
import { createElement, type ReactNode } from 'react'
import { AppState } from 'react-native'

import { clearPublishedDraft, useComposeDraft } from '@/lib/compose/composeDraft'
import { useComposeForm } from '@/lib/compose/composeForm'
import { loadDraft } from '@/lib/core/forms/drafts'
import { queryClient } from '@/lib/core/queryClient'

jest.mock('expo-crypto', () => ({
  CryptoDigestAlgorithm: {},
  digestStringAsync: async (_algorithm: string, text: string) => text,
}))
jest.mock('expo-router', () => ({ useIsFocused: () => true, useFocusEffect: () => {} }))

function usePost() {
  const composeForm = useComposeForm('me')
  const uncertain = new Set<string>()
  useComposeDraft({ uid: 'me', composeForm, uncertain, suspended: false, onSaved() {} })
  return composeForm
}
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)

afterAll(() => queryClient.clear())

test('a post is no draft once it was published in the background with a pasted link', async () => {
  const { result } = renderHook(usePost, { wrapper })
  await act(async () => {
    result.current.change({ caption: 'Live', vidInput: 'https://youtu.be/abcdefghijk' })
  })
  jest.mocked(AppState.addEventListener).mock.calls.forEach(([, tell]) => tell('background'))
  await act(() => new Promise((done) => setImmediate(done)))
  expect(await loadDraft('post', 'me')).not.toBeNull()

  const { form, media } = result.current
  await clearPublishedDraft('me', { ...form, ...media.submitted }, null)
  expect(await loadDraft('post', 'me')).toBeNull()
})
