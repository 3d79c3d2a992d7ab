import { URL as AppUrl } from 'whatwg-url-minimum'

import {
  parsePostVideo,
  parseYoutube,
  parseYoutubeId,
  postVideoKey,
  postVideoUrl,
} from '@/lib/core/media/postVideos'

const ID = 'aB3_-567890'

test('tests use the same URL parser as phones', () => {
  expect(URL).toBe(AppUrl)
})

test.each([
  [` ${ID}\n`, 'video'],
  [`youtu.be/${ID}?t=4`, 'video'],
  [`https://youtu.be/${ID}/more`, 'video'],
  [`https://youtu.be/${ID}x`, null],
  [`https://www.youtube.com/watch?app=x&v=${ID}`, 'video'],
  [`HTTP://www.youtube.com/watch?v=${ID}`, null],
  [`m.youtube.com/watch?v=${ID}`, 'video'],
  [`https://music.YouTube.com/watch?v=${ID}`, 'video'],
  [`https://www.youtube-nocookie.com/embed/${ID}`, 'video'],
  [`youtube.com/live/${ID}?feature=share`, 'video'],
  [`youtube.com/v/${ID}?v=short`, 'video'],
  [`https://youtube.com/shorts/${ID}9`, 'short'],
  [`https://youtube.com/shorts/${ID}?v=00000000000`, 'short'],
  [`https://youtube.com/watch?v=${ID}0`, null],
  [`https://notyoutube.com/watch?v=${ID}`, null],
  [`https://youtube.com.example/watch?v=${ID}`, null],
  [`https://www.www.youtube.com/watch?v=${ID}`, null],
  [ID.slice(1), null],
  [`${ID}0`, null],
  ['https://', null],
  ['', null],
  [null, null],
])('%s is a YouTube %s', (text, kind) => {
  expect(parseYoutube(text)).toEqual(kind && { id: ID, isShort: kind === 'short' })
  expect(parseYoutubeId(text)).toBe(kind && ID)
})

test('a link becomes a video to publish, with its canonical URL', () => {
  expect(parsePostVideo(`youtube.com/shorts/${ID}`)).toEqual({
    provider: 'youtube',
    video_id: ID,
    url: `https://www.youtube.com/watch?v=${ID}`,
    is_short: true,
  })
  expect(parsePostVideo('http://instagram.com/reel/C1-_x?igsh=a')).toEqual({
    provider: 'instagram',
    video_id: 'C1-_x',
    url: 'https://www.instagram.com/reel/C1-_x/',
    is_short: true,
  })
  expect(parsePostVideo('https://example.com/reel/C1/')).toBeNull()
  expect(parsePostVideo(undefined)).toBeNull()
})

test('stored videos: identity and address', () => {
  expect(postVideoKey({ video_id: ID })).toBe(postVideoKey({ provider: 'youtube', video_id: ID }))
  expect(postVideoUrl({ provider: null, video_id: ID })).toBe(
    `https://www.youtube.com/watch?v=${ID}`,
  )
  expect(postVideoUrl({ provider: 'instagram', video_id: 'C1' })).toBe(
    'https://www.instagram.com/reel/C1/',
  )
  for (const [provider, video_id] of [
    ['youtube', ID.slice(1)],
    ['instagram', 'C1/../x'],
    ['instagram', 'C1/?x='],
    ['other', ID],
  ] as const)
    expect(postVideoUrl({ provider, video_id })).toBe('')
})
