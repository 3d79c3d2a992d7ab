import { setStringAsync } from 'expo-clipboard'
import { File } from 'expo-file-system'
import * as Sharing from 'expo-sharing'
import { Share } from 'react-native'

import { track } from '@/lib/core/analytics'
import { i18n } from '@/lib/core/texts/i18n'

import {
  buildClipboardText,
  buildCrossPostPayload,
  buildThreadsText,
  CROSS_POST_ACTION_TIMEOUT_MS,
  crossPostTargets,
  runCrossPostAction,
} from '@/lib/post/crossPost'

jest.mock('@/lib/core/analytics', () => ({
  ...jest.requireActual('@/lib/core/analytics'),
  track: jest.fn(),
}))
jest.mock('expo-clipboard', () => ({ setStringAsync: jest.fn(async () => true) }))
jest.mock('expo-sharing', () => ({ shareAsync: jest.fn(async () => {}) }))
jest.mock('expo-file-system', () => ({
  Paths: { cache: 'cache' },
  File: Object.assign(
    jest.fn((folder: string, name: string) => ({ uri: `${folder}/${name}` })),
    { downloadFileAsync: jest.fn(async (_url: string, file: object) => file) },
  ),
}))

const post = { postId: 'p1', caption: ' 新 ', imageCount: 1, firstImagePath: 'u/1.jpg' }
const photoPost = buildCrossPostPayload(post)
const notify = jest.fn()
const run = (target: Parameters<typeof runCrossPostAction>[0]) =>
  runCrossPostAction(target, photoPost, 'post_detail', { notify })
beforeEach(() => jest.clearAllMocks())

const video = { imageCount: 0, firstImagePath: null, videoCount: 1 }
test.each([
  [{}, true, 'threads facebook facebookPhoto instagram line copy'],
  [{}, false, 'threads facebook instagram line copy'],
  [video, true, 'threads facebook line copy'],
  [{ firstImagePath: '' }, true, 'threads facebook line copy'],
  [{ nsfw: true }, true, 'line copy'],
])('a post with %j, file sharing %s: %s', (changes, hasShareModule, expected) => {
  const payload = buildCrossPostPayload({ ...post, ...changes })
  expect(crossPostTargets(payload, { os: 'android', hasShareModule }).join(' ')).toBe(expected)
})

test('a caption for Threads is cut, between characters, to leave room for the link', () => {
  const link = 'x'.repeat(99)
  expect(buildThreadsText('🤖'.repeat(400), link)).toBe('🤖'.repeat(400))
  expect(buildThreadsText('🤖'.repeat(401), link)).toBe(`${'🤖'.repeat(399)}…`)
  expect(buildThreadsText('a', 'x'.repeat(499))).toBe('')
})

test('without a caption, only the link is copied', () => {
  expect(buildClipboardText('  ', 'link')).toBe('link')
  expect(buildClipboardText(' a ', 'link')).toBe('a\n\nlink')
})

test('a photo is fetched and handed to the system, with the caption on the clipboard', async () => {
  await run('instagram')
  expect(setStringAsync).toHaveBeenCalledWith(
    expect.stringMatching(/^新\n\n.*\/post\/p1\?src=instagram$/),
  )
  expect(Sharing.shareAsync).toHaveBeenCalledWith('cache/cross-post-p1.jpg', expect.anything())
  expect(track).toHaveBeenCalledWith('cross_post_pressed', {
    platform: 'instagram',
    surface: 'post_detail',
    method: 'sheet',
  })

  jest.mocked(File.downloadFileAsync).mockRejectedValueOnce(new Error('404'))
  await run('facebookPhoto')
  expect(notify).toHaveBeenLastCalledWith(i18n.t('share:crossPostPhotoDownloadFailed'), 'error')
  expect(Sharing.shareAsync).toHaveBeenCalledTimes(1)
})

test('actions run one at a time; one that hangs is abandoned and shows nothing', async () => {
  jest.useFakeTimers()
  let fail = (_error: Error) => {}
  jest.mocked(File.downloadFileAsync).mockReturnValueOnce(
    new Promise((_, reject) => {
      fail = reject
    }),
  )
  const hanging = run('instagram')
  expect(await run('copy')).toBe(false)
  expect(track).toHaveBeenCalledTimes(1)

  await jest.advanceTimersByTimeAsync(CROSS_POST_ACTION_TIMEOUT_MS)
  expect(await hanging).toBe(true)
  notify.mockClear()
  fail(new Error('timeout'))
  await jest.advanceTimersByTimeAsync(0)
  expect(notify).not.toHaveBeenCalled()
  jest.useRealTimers()
})

test('a system dialog that fails ends only its own action', async () => {
  jest.spyOn(console, 'warn').mockImplementationOnce(() => {})
  jest.spyOn(Share, 'share').mockRejectedValueOnce(new Error('none'))
  expect(await run('facebook')).toBe(true)
  expect(await run('copy')).toBe(true)
  expect(notify).toHaveBeenLastCalledWith(i18n.t('share:crossPostCopied'), 'success')
})
