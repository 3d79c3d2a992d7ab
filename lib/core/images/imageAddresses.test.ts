import { supabase } from '@/lib/core/backend/supabase'
import {
  IMAGE_CDN_BASE,
  publicThumbnailUrl,
  publicUrl,
  signedUrls,
} from '@/lib/core/images/imageAddresses'

test.each([
  [
    'u/1_a.jpg',
    `${IMAGE_CDN_BASE}/post-images/u/1_a.jpg`,
    `${IMAGE_CDN_BASE}/post-images/u/1_a_thumb.jpg`,
  ],
  [
    'u/1_a.png',
    `${IMAGE_CDN_BASE}/post-images/u/1_a.png`,
    `${IMAGE_CDN_BASE}/post-images/u/1_a.png`,
  ],
  ['https://else.where/a.jpg', 'https://else.where/a.jpg', 'https://else.where/a_thumb.jpg'],
])('addresses of %s', (path, whole, thumbnail) => {
  expect(publicUrl('post-images', path)).toBe(whole)
  expect(publicThumbnailUrl('post-images', path)).toBe(thumbnail)
})

test('signs each path once and leaves out those that got no address', async () => {
  const createSignedUrls = jest.fn().mockResolvedValue({
    data: [
      { path: 'p', signedUrl: 'https://signed/p', error: null },
      { path: 'q', signedUrl: '', error: 'Either the object does not exist' },
    ],
    error: null,
  })
  jest.spyOn(supabase.storage, 'from').mockReturnValue({ createSignedUrls } as never)

  expect(await signedUrls('chat-images', ['p', 'q', 'p'])).toEqual(
    new Map([['p', 'https://signed/p']]),
  )
  expect(createSignedUrls).toHaveBeenCalledWith(['p', 'q'], 3600)
  expect(await signedUrls('chat-images', [])).toEqual(new Map())
  expect(createSignedUrls).toHaveBeenCalledTimes(1)
})
