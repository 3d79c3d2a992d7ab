import { act, renderHook } from '@testing-library/react-native'

import type { ChatMessage } from '@/lib/chat/messages'
import { useReadingPlace } from '@/lib/chat/readingPlace'

jest.mock('@/lib/core/backend/supabase', () => ({}))

const messages = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ id: count - i, sender_id: 'other' }) as ChatMessage)

test('after a jump far back, scrolling to the end shows new messages again', () => {
  const { result, rerender } = renderHook(
    ({ count }: { count: number }) => useReadingPlace(messages(count), 'me'),
    {
      initialProps: { count: 100 },
    },
  )
  const newest = () => result.current.shown[0]!.id
  act(() => result.current.openAt(50))
  expect(newest()).toBe(60)
  rerender({ count: 101 })
  expect(newest()).toBe(60)
  expect(result.current.unseen).toBe(1)

  for (let i = 0; i < 7; i++) act(() => result.current.onScroll(0))
  expect(newest()).toBe(101)
  expect(result.current).toMatchObject({ isAtEnd: true, unseen: 0 })
  rerender({ count: 102 })
  expect(newest()).toBe(102)
})
