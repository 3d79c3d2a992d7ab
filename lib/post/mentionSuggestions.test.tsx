import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import { useState, type ReactNode } from 'react'
import type { TextInputSelectionChangeEvent } from 'react-native'

import { useSessionStore, type SessionState } from '@/lib/core/session/session'
import { useMentionSuggestions } from '@/lib/post/mentions'

const member = (username: string, display_name = username) => ({
  id: username,
  username,
  display_name,
  avatar_url: null,
})
const MEMBERS = [member('mika'), member('me', 'Mi'), member('kit', 'Sami'), member('sumika', 'Su')]

/** Sorted as by the backend: matches by user name first, then by display name. */
const mockSearch = jest.fn((_: string, { p_pattern }: { p_pattern: string }) => {
  const term = p_pattern.replaceAll('%', '')
  const matches = (name: string) =>
    p_pattern.startsWith('%') ? name.includes(term) : name.startsWith(term)
  const found = (field: 'username' | 'display_name') =>
    MEMBERS.filter((one) => matches(one[field].toLowerCase()))
  const data = [...found('username'), ...found('display_name')]
  return { abortSignal: async () => ({ data }) }
})
jest.mock('@/lib/core/backend/supabase', () => ({
  supabase: { rpc: (...call: Parameters<typeof mockSearch>) => mockSearch(...call) },
}))

const client = new QueryClient()
afterAll(() => client.clear())

function write(text: string, cursor: number) {
  useSessionStore.setState({ session: { user: { id: 'me' } } } as unknown as SessionState)
  const { result } = renderHook(
    () => {
      const [value, setValue] = useState(text)
      return { value, ...useMentionSuggestions(value, setValue) }
    },
    {
      wrapper: ({ children }: { children: ReactNode }) => (
        <QueryClientProvider client={client}>{children}</QueryClientProvider>
      ),
    },
  )
  const selection = { start: cursor, end: cursor }
  act(() =>
    result.current.onSelectionChange({
      nativeEvent: { selection },
    } as TextInputSelectionChangeEvent),
  )
  return result
}

test('suggests others by the start of user names, then by part of display names', async () => {
  const field = write('hey @mi and more', 7)
  await waitFor(() => expect(field.current.suggestions).toHaveLength(2))
  expect(field.current.suggestions.map(({ id }) => id)).toEqual(['mika', 'kit'])

  act(() => field.current.applyMention(MEMBERS[0]!))
  expect(field.current.value).toBe('hey @mika  and more')
  expect(field.current.selection).toEqual({ start: 10, end: 10 })
  expect(field.current.suggestions).toEqual([])
})

test('a full-width sign becomes the one that mentions', async () => {
  const field = write('＠mi', 3)
  await waitFor(() => expect(field.current.suggestions).toHaveLength(2))
  act(() => field.current.applyMention(MEMBERS[0]!))
  expect(field.current.value).toBe('@mika ')
})

test.each(['me@mi', 'hey @', 'hey @mi ', `@${'a'.repeat(31)}`])('%j has no mention', (text) => {
  const field = write(text, text.length)
  act(() => field.current.applyMention(MEMBERS[0]!))
  expect(field.current.value).toBe(text)
})
