import { setStringAsync } from 'expo-clipboard'
import { Linking } from 'react-native'

import { i18n } from '@/lib/core/texts/i18n'
import { subscribeToast } from '@/lib/core/toast'

import { buildPlatformShareUrl, copyLink, openPlatformShare } from '@/lib/core/screens/shareLinks'

jest.mock('expo-clipboard', () => ({ setStringAsync: jest.fn() }))
const copy = jest.mocked(setStringAsync)
const openURL = jest.spyOn(Linking, 'openURL')

const toasts: string[] = []
subscribeToast(({ message, type }) => toasts.push(`${type}: ${message}`))
beforeEach(() => {
  toasts.length = 0
  copy.mockReset().mockResolvedValue(true)
})

test('each platform gets text and link in its own form', () => {
  const text = '看看「A&B」?'
  const link = 'https://a.example/post/1?src=line'
  const line = new URL(buildPlatformShareUrl('line', text, link))
  expect([...line.searchParams]).toEqual([['text', `${text}\n${link}`]])
  const threads = new URL(buildPlatformShareUrl('threads', text, link))
  expect([...threads.searchParams]).toEqual([
    ['text', text],
    ['url', link],
  ])
})

test('a platform that does not open leaves the link on the clipboard', async () => {
  openURL.mockResolvedValueOnce(true)
  await openPlatformShare('line', 'text', 'link')
  expect(copy).not.toHaveBeenCalled()

  openURL.mockRejectedValue(new Error('no app'))
  await openPlatformShare('line', 'text', 'link')
  expect(copy).toHaveBeenCalledWith('link')
  copy.mockRejectedValueOnce(new Error('denied'))
  await openPlatformShare('threads', 'text', 'link')
  const notify = jest.fn()
  await openPlatformShare('threads', 'text', 'link', notify)

  const copied = i18n.t('share:platformOpenFailedCopied')
  expect(toasts).toEqual([`error: ${copied}`, `error: ${i18n.t('share:platformOpenFailed')}`])
  expect(notify).toHaveBeenCalledWith(copied, 'error')
})

test('only a link that was copied is reported as such', async () => {
  await copyLink('link')
  copy.mockRejectedValueOnce(new Error('denied'))
  await copyLink('link')
  expect(toasts).toEqual([`success: ${i18n.t('share:linkCopied')}`])
})
