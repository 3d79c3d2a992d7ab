import { QueryClientProvider, useMutation } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { createElement, useState, type ReactNode } from 'react'

import type { FormKind } from '@/lib/core/forms/formSender'
import { useKeptForm } from '@/lib/core/forms/keptForm'
import { queryClient } from '@/lib/core/queryClient'

jest.mock('@/lib/core/session/session', () => ({
  ...jest.requireActual('@/lib/core/session/session'),
  requireMember: (uid: string) => uid,
}))

let answer: Promise<{ data: null; error: object }>
const KIND: FormKind<string, string, string> = {
  prepare: async (title) => title,
  store: () => answer,
}
function useForm() {
  const [title, setTitle] = useState('')
  const { send, ...form } = useKeptForm('auction', KIND, [title, setTitle])
  const { mutate } = useMutation({
    mutationKey: form.mutationKey,
    mutationFn: (sent: string) => send(sent, 'me'),
  })
  return { ...form, title, setTitle, submit: mutate }
}
const wrapper = ({ children }: { children: ReactNode }) =>
  createElement(QueryClientProvider, { client: queryClient }, children)
const open = () => renderHook(useForm, { wrapper })

afterAll(() => queryClient.clear())

const REFUSED = { code: 'P0001' }
const LOST = { message: 'TypeError: Network request failed' }

test.each([
  ['its member has read that it was refused', false, REFUSED, ['', '']],
  ['it is refused after its member has left', true, REFUSED, ['Typed', '']],
  ['nobody knows whether it was stored', false, LOST, ['Typed', 'Typed']],
])('what the next forms hold if %s', async (_, hasLeft, error, titles) => {
  let reply = () => {}
  answer = new Promise((done) => (reply = () => done({ data: null, error })))
  const { result, unmount } = open()
  act(() => result.current.setTitle('Typed'))
  act(() => result.current.submit('Typed'))
  await waitFor(() => expect(result.current.isSending).toBe(true))
  if (hasLeft) unmount()
  await act(async () => reply())
  await waitFor(() => expect(queryClient.isMutating()).toBe(0))
  unmount()
  for (const title of titles) {
    const next = open()
    expect(next.result.current.title).toBe(title)
    next.unmount()
  }
})
