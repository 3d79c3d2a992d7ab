import {
  carouselMedia,
  sharedFrameRatio,
  type CarouselMediaItem,
} from '@/lib/core/media/carouselMedia'

const video: CarouselMediaItem = {
  media_type: 'video',
  provider: 'youtube',
  video_id: 'v',
  sort_order: 0,
  is_short: false,
}

test('pictures come first and unchanged, then the videos', () => {
  const image = { storage_path: 'a.jpg', sort_order: 5 }
  const media = carouselMedia(
    [image],
    [{ provider: 'youtube', video_id: 'v', sort_order: 0, is_short: null }],
  )
  expect(media).toEqual([image, video])
  expect(media[0]).toBe(image)
  expect(carouselMedia(undefined, null)).toEqual([])
})

test('the frame gets the aspect ratio of the first picture, even after a video', () => {
  const wide = { storage_path: 'b.jpg', width: 300, height: 200 }
  expect(sharedFrameRatio([video, wide])).toBe(1.5)
  expect(sharedFrameRatio([video])).toBe(1)
})
