import { act, renderHook } from '@testing-library/react-native'

import { MAX_IMAGES, storedPhoto, usePostMedia } from '@/lib/post/postMedia'

jest.mock('@/lib/core/backend/supabase', () => ({ supabase: {} }))
jest.mock('@/lib/core/images/imageContentHash', () => ({ hashImageContent: async () => null }))

const pick = (name: string) => ({ uri: `file:///${name}`, width: 400, height: 300, assetId: name })
const stored = (path: string) =>
  storedPhoto({ storage_path: path, width: 400, height: 300, crop: null, sort_order: 0 })

function open(...paths: string[]) {
  const { result } = renderHook(() => usePostMedia({ imgs: paths.map(stored) }))
  const names = () => result.current.imgs.map(({ uri }) => uri.split('/').pop())
  return { form: result, names }
}

test('photos that don’t fit are left out, and those the form has already', () => {
  const { form, names } = open(...'abcdefg')
  act(() => {
    form.current.onPicked([pick('x'), pick('x')])
    form.current.onPicked([pick('y'), pick('z')])
  })
  expect(names()).toEqual([...'abcdefgxy'])
  expect(names()).toHaveLength(MAX_IMAGES)
})

test('a form that is emptied after each post has room for the photos of the next', () => {
  const { form, names } = open()
  const empty: [] = []
  for (let post = 1; post <= 3; post++) {
    act(() => form.current.setImgs(empty))
    act(() => form.current.onPicked([...'abcdefghi'].map(pick)))
    expect(names()).toHaveLength(MAX_IMAGES)
  }
})

test('reordering by drag keeps a photo that was added meanwhile', () => {
  const { form, names } = open('a', 'b', 'c')
  const dragged = ['c', 'a', 'b'].map((path) => stored(path).uri)
  act(() => {
    form.current.onPicked([pick('x')])
    form.current.reorderImgs(dragged)
  })
  expect(names()).toEqual(['c', 'a', 'b', 'x'])
})

test('each new photo is cropped to the aspect ratio of the first one, or removed', () => {
  const { form, names } = open('a')
  act(() => form.current.onPicked([pick('x'), pick('y'), pick('z')]))
  expect(form.current.crop).toMatchObject({
    progress: { index: 1, total: 3 },
    lockRatio: 4 / 3,
    allowOriginal: false,
    removesPhoto: true,
  })
  act(() => form.current.crop.onDone(null))
  act(() => form.current.crop.onCancel())
  act(() => form.current.crop.leave())
  expect(names()).toEqual(['a', 'x'])

  // Cancelling a later crop doesn't remove the photo.
  act(() => void form.current.openCrop(form.current.imgs[0]!))
  expect(form.current.crop.removesPhoto).toBe(false)
  act(() => form.current.crop.onCancel())
  expect(names()).toEqual(['a', 'x'])
})

test('a form with photos that still need a crop opens the crop dialog, which tells why', () => {
  const { form } = open()
  act(() => form.current.onPicked([pick('x'), pick('y')]))
  act(() => void form.current.openCrop(form.current.imgs[1]!))
  act(() => form.current.crop.onDone(null))
  let ready
  act(() => (ready = form.current.ensureAllDecided()))
  expect(ready).toBe(false)
  expect(form.current.crop).toMatchObject({ target: { uri: 'file:///x' }, blocksSending: true })
  act(() => form.current.crop.onDone(null))
  act(() => (ready = form.current.ensureAllDecided()))
  expect(ready).toBe(true)
})
