import {
  carouselMedia,
  frameRatioOf,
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

test.each([
  [{ width: 4000, height: 1000 }, 1.91],
  [{ width: 1000, height: 4000 }, 0.8],
  [{ width: 2000, height: 1000, crop: { x: 0, y: 0, w: 0.5, h: 1 } }, 1],
  [{ width: 1200, height: 0 }, 1],
  [undefined, 1],
])('the frame of %o is %d', (image, ratio) => {
  expect(frameRatioOf(image)).toBe(ratio)
})

test('the first picture shapes the frame, wherever it stands', () => {
  const wide = { storage_path: 'b.jpg', width: 300, height: 200 }
  expect(sharedFrameRatio([video, wide])).toBe(1.5)
  expect(sharedFrameRatio([video])).toBe(1)
})
