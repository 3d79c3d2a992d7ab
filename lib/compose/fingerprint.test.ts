import { createHash } from 'node:crypto'

import { EMPTY_FORM, type ComposeFormData } from '@/lib/compose/composeForm'
import { composeImageIdentity, composePublishFingerprint } from '@/lib/compose/fingerprint'

jest.mock('expo-crypto', () => ({
  CryptoDigestAlgorithm: { SHA256: 'sha256' },
  digestStringAsync: async (algorithm: string, text: string) =>
    jest.requireActual('node:crypto').createHash(algorithm).update(text).digest('hex'),
}))

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
const photo = { uri: 'file:///a.jpg', width: 800, height: 600, crop: null }
const video = { provider: 'youtube', video_id: 'v', url: 'u', is_short: false } as const
const tag = (id: string) => ({ id, name: id, brand: null, series: null }) as never

test('the hashed text never changes, since stored fingerprints outlive an app update', async () => {
  const form: ComposeFormData = {
    ...EMPTY_FORM,
    imgs: [{ ...photo, crop: { x: 0, y: 0.1234567, w: 1, h: 0.5 } }],
    vids: [video],
    caption: ' 新作 ',
    cats: ['figma'],
    tags: [tag('t')],
    saleOn: true,
    salePrice: '120',
    shelfSel: ['b', 'a'],
  }
  expect(await composePublishFingerprint(form)).toBe(
    sha256(
      `{"version":1,"caption":"新作","images":[{"identity":"${sha256(photo.uri)}","width":800,"height":600,"crop":{"x":0,"y":0.123457,"w":1,"h":0.5}}],"videos":[{"id":"v","url":"u","short":false}],"tags":["t"],"categories":["figma"],"scale":null,"nsfw":false,"profileOnly":false,"sale":{"price":120,"negotiable":false},"shelves":["a","b"],"source":null}`,
    ),
  )
})

const FORM: ComposeFormData = { ...EMPTY_FORM, imgs: [photo], tags: [tag('a'), tag('b')] }
test.each<[Partial<ComposeFormData>, boolean]>([
  [{ caption: '  ' }, true],
  [{ vidInput: 'not added' }, true],
  [{ salePrice: '5', saleNeg: true }, true],
  [{ tags: [tag('b'), tag('a')] }, false],
  [{ imgs: [photo, photo] }, false],
])('%j leaves the content the same: %s', async (changes, isSame) => {
  const [before, after] = await Promise.all(
    [FORM, { ...FORM, ...changes }].map((form) => composePublishFingerprint(form)),
  )
  expect(after === before).toBe(isSame)
})

test('a photo that was copied into a draft is still the same one', async () => {
  const composeImageId = await composeImageIdentity(photo)
  const copy = { ...photo, uri: 'file:///drafts/post_1_0.jpg' }
  expect(await composeImageIdentity({ ...copy, composeImageId })).toBe(composeImageId)
  const damaged = { ...copy, composeImageId: composeImageId.toUpperCase() }
  expect(await composeImageIdentity(damaged)).not.toBe(composeImageId)
})
