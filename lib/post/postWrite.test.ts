import type { CropFractions } from '@/lib/core/images/crop'
import { useSessionStore, type ProfileRecord } from '@/lib/core/session/session'
import { i18n } from '@/lib/core/texts/i18n'
import { postImageArgs, postWriteMessage } from '@/lib/post/postWrite'

jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))

beforeAll(() => i18n.changeLanguage('en'))

test.each([
  ['new row violates check constraint "POST_IMAGES_CROP_CHK"', 'publish', /crop area/],
  ['invalid crop, post_images_dims_chk', 'publish', /crop area.* and post again/],
  [
    'insert on "post_catalog_tags" violates foreign key constraint',
    'save',
    /no longer exists.*save/,
  ],
  ['insert on "post_images" violates foreign key constraint', 'save', /^later$/],
  ['POST_VIDEO_CLIENT_UPGRADE_REQUIRED', 'save', /Instagram video/],
  ['上傳太頻繁，請稍後', 'publish', /too many images/],
  ['操作太頻繁，請稍後', 'save', /tried to save too many times/],
  ['你的帳號已被停權', 'publish', /can't publish posts/],
  ['你的帳號已被停權', 'save', /can't edit posts/],
  ['參賽作品已截稿鎖定，結果公布前不能修改文字', 'save', /deadline has passed/],
  [7, 'save', /^later$/],
] as const)('explains the error "%s" of the action "%s"', (message, verb, text) => {
  const error = typeof message === 'string' ? { message } : message
  expect(postWriteMessage(error, verb, 'later')).toMatch(text)
})

test('a suspended member whose photos are refused is told about the suspension', () => {
  const refusal = { message: 'new row violates row-level security policy' }
  expect(postWriteMessage(refusal, 'publish')).toMatch(/don't have permission/)
  useSessionStore.setState({ profile: { is_banned: true } as ProfileRecord })
  expect(postWriteMessage(refusal, 'publish')).toMatch(/account is suspended/)
})

test('photos are sent in the order of the form, new ones with their uploads', () => {
  const crop: CropFractions = { x: 0, y: 0, w: 0.5, h: 1 }
  const stored = { storage_path: 'old', width: null, height: null, crop, sort_order: 0 }
  const photos = [
    { uri: 'file:///a', width: 4000, height: 3000, crop: null },
    { uri: 'https://old', width: 8, height: 6, crop: { ...crop, x: 1e-10 }, stored },
    { uri: 'file:///b', width: 4000, height: 3000, crop: { ...crop, w: 0.2500004 } },
  ]
  const upload = (storage_path: string) => ({ storage_path, width: 1280, height: 960 })
  expect(postImageArgs(photos, [upload('a'), upload('b')])).toEqual([
    { path: 'a', width: 1280, height: 960, crop: null },
    { path: 'old', width: 8, height: 6, crop },
    { path: 'b', width: 1280, height: 960, crop: { ...crop, w: 0.25 } },
  ])
})
