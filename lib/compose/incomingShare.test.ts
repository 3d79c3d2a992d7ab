import { peekReturnTo, takeReturnTo } from '@/lib/shell/returnPath'
import { redirectSystemPath } from '@/routes/+native-intent'

import {
  decideShareExit,
  planIncomingShare,
  type IncomingSharePlan,
} from '@/lib/compose/incomingShare'

test.each([
  'tandrelix://expo-sharing',
  'TANDRELIX://Expo-Sharing/?items=2',
  ' tandrelix://expo-sharing#a\nb ',
])('%s opens what was shared, also after a sign-in', (path) => {
  expect(redirectSystemPath({ path, initial: true })).toBe('/share-incoming')
  expect(takeReturnTo()).toBe('/share-incoming')
})

test.each([
  'tandrelix://expo-sharing-x',
  'tandrelix://expo-sharing/x',
  'https://expo-sharing',
  'tandrelix://post/1',
])('%s stays as it is', (path) => {
  expect(redirectSystemPath({ path, initial: true })).toBe(path)
  expect(peekReturnTo()).toBeNull()
})

const image = (value: unknown) => ({ value, shareType: 'image' })
const link = (value: string) => ({ value, shareType: 'url' })
const text = (value: string) => ({ value, shareType: 'text' })
const plan = (...items: Parameters<typeof planIncomingShare>[0]) =>
  planIncomingShare(items, { maxImages: 2, maxVideos: 1, maxTextLength: 40 })

const NOTHING: IncomingSharePlan = {
  imageUris: [],
  droppedImages: 0,
  videos: [],
  droppedVideos: 0,
  text: '',
  unsupported: 0,
}

test.each([
  'file:///data/data/com.tandrelix.app/files/drafts/post_1_1.jpg',
  'content://com.tandrelix.app/files/1',
  'content://COM.tandrelix.app.FileSystemFileProvider/x',
  'content://com%2Etandrelix.app.sharing/x',
  'content://0@com.tandrelix.app.sharing/x',
  'content://com.tan\ndrelix.app.sharing/x',
  'content:///x',
  'content://%E0%A4%A/x',
  'https://example.com/a.jpg',
  null,
])('a photo at %s is not read', (value) => {
  expect(plan(image(value))).toEqual({ ...NOTHING, unsupported: 1 })
})

test('photos of other apps are taken once each, as many as fit', () => {
  const uris = ['a', 'b', 'c'].map((name) => `content://media/${name}`)
  expect(plan(...uris.map(image), image(` ${uris[0]} `))).toEqual({
    ...NOTHING,
    imageUris: uris.slice(0, 2),
    droppedImages: 1,
  })
  expect(plan(image('content://com.tandrelix.apple/x')).imageUris).toHaveLength(1)
})

test.each([
  ['https://youtu.be/abcdefghijk', false],
  ['youtube.com/shorts/abcdefghijk', true],
])('%s is a video', (address, isShort) => {
  expect(plan(link(address), text(address))).toEqual({
    ...NOTHING,
    videos: [{ id: 'abcdefghijk', isShort }],
  })
})

test.each(['abcdefghijk', 'see https://youtu.be/abcdefghijk', 'https://notyoutube.com/watch'])(
  '%s is text',
  (value) => expect(plan(text(value))).toEqual({ ...NOTHING, text: value }),
)

test('texts and links are joined without repeats, and never cut through a character', () => {
  const site = 'https://a.example'
  expect(plan(link(site), text(`see ${site}`), text('b'), text('b'), text(' ')).text).toBe(
    `see ${site}\nb`,
  )
  expect(plan(text(`${'x'.repeat(39)}🤖`)).text).toBe('x'.repeat(39))
})

test('unsupported items are counted', () => {
  const video = { value: 'content://media/1', shareType: 'video' }
  expect(plan(video, null, text(undefined as never))).toEqual({ ...NOTHING, unsupported: 3 })
})

test.each([
  ['share', 'replace'],
  ['(auth) share', 'resetToTabs'],
  ['(tabs) (auth) share', 'dismissToTabs'],
  ['(tabs) share', 'dismissToTabs'],
  ['(tabs) post share', 'remove'],
  ['(tabs) share post', 'remove'],
  ['share post', 'replaceAtSelf'],
  ['(tabs)', 'none'],
])('with the screens "%s", the share screen closes by "%s"', (names, exit) => {
  const routes = names.split(' ').map((name) => ({ key: name, name }))
  expect(decideShareExit(routes, 'share')).toBe(exit)
})
