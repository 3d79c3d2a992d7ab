/*
 * Checks which pictures the prefetch hook requests over several scroll events, with an image
 * loader whose first download fails.
 */
import { act, renderHook } from '@testing-library/react-native'
import { Image } from 'expo-image'

import { usePrefetchPictures } from '@/lib/feed/homeFeed'
import type { PostRecord } from '@/lib/post/postRecords'

test('a picture is downloaded once before its card is in view, and again if that fails', async () => {
  const load = jest
    .spyOn(Image, 'loadAsync')
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ release: () => {} } as Awaited<ReturnType<typeof Image.loadAsync>>)
  const posts = ['a', 'b'].map((storage_path) => ({ post_images: [{ storage_path }] }))
  const { result } = renderHook(() => usePrefetchPictures(posts as PostRecord[]))
  // With nothing in view, each call starts at the first post. The first requests a and b, the
  // second only the failed a, the third nothing.
  for (let scrolls = 0; scrolls < 3; scrolls++) await act(async () => result.current([]))
  expect(load.mock.calls.map(([url]) => String(url).at(-1))).toEqual(['a', 'b', 'a'])
})
