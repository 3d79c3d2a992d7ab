import { renderHook } from '@testing-library/react-native'
import { act } from 'react'

import { QueryWrapper } from '@/dev/testing/phone'
import { useChatPhoto } from '@/lib/chat/chatPhotos'
import { supabase } from '@/lib/core/backend/supabase'
import { queryClient } from '@/lib/core/queryClient'

const MINUTE = 60_000

test('a photo can be opened for as long as its chat is on the screen', async () => {
  jest.useFakeTimers()
  const createSignedUrls = jest.fn(async ([path]: string[]) => ({
    data: [{ path, signedUrl: String(Date.now()), error: null }],
    error: null,
  }))
  jest.spyOn(supabase.storage, 'from').mockReturnValue({ createSignedUrls } as never)
  const show = () => renderHook(() => useChatPhoto('photo'), { wrapper: QueryWrapper })
  const pass = (minutes: number) => act(() => jest.advanceTimersByTimeAsync(minutes * MINUTE))

  // The row is mounted again when somebody scrolls back to it.
  const first = show()
  await pass(45)
  first.unmount()
  const { result, unmount } = show()
  const lost = new TypeError('Network request failed')
  createSignedUrls.mockRejectedValueOnce(lost).mockRejectedValueOnce(lost)
  for (let passed = 0; passed < 180; passed += 5) {
    await pass(5)
    expect(Date.now() - Number(result.current.source?.uri)).toBeLessThan(60 * MINUTE)
  }
  expect(createSignedUrls.mock.calls.length).toBeLessThan(8)
  unmount()
  queryClient.clear()
})
