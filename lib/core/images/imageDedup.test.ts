import {
  compareImages,
  dropDuplicateImagesLatest,
  dropDuplicateImagesSync,
  type ComparableImage,
} from '@/lib/core/images/imageDedup'

/** Returns a photo with the same name and sizes as every other one. */
const photo = (uri: string, more: ComparableImage = {}) => ({
  uri,
  fileName: 'IMG_1.jpg',
  fileSize: 1000,
  width: 40,
  height: 30,
  ...more,
})
/** A file's hash is its URI without the number: `cat1` and `cat2` hold the same picture. */
const hasher = jest.fn(async (uri: string): Promise<string | null> => uri.replace(/\d/, ''))

beforeEach(() => hasher.mockClear())
afterEach(() => jest.useRealTimers())

test.each<[ComparableImage, ComparableImage, string]>([
  [{ assetId: 'a', uri: '1' }, { assetId: 'a', uri: '2' }, 'same'],
  [{ assetId: 'a', uri: '1' }, { assetId: 'b', uri: '1' }, 'different'],
  [{ assetId: 'a', uri: '1' }, { uri: '1' }, 'same'],
  [{ uri: '1', width: 4, height: 3 }, { uri: '2', width: 4, height: 3 }, 'different'],
  [{ uri: '' }, { uri: '' }, 'different'],
  [photo('1'), photo('2'), 'maybe'],
  [photo('1'), photo('2', { fileSize: 1001 }), 'different'],
  [photo('1', { width: 0 }), photo('2', { width: 0 }), 'different'],
])('%j and %j are %s', (earlier, picked, verdict) =>
  expect(compareImages(earlier, picked)).toBe(verdict),
)

test('photos that were picked twice or already added are dropped without reading files', () => {
  const [a, b] = [{ uri: 'a' }, { uri: 'b' }]
  expect(dropDuplicateImagesSync([a], [{ uri: 'a' }, b, { uri: 'b' }])).toEqual({
    fresh: [b],
    skipped: 2,
  })
  expect(dropDuplicateImagesSync([photo('a')], [photo('b')])).toBeNull()
  // Photo `c` may equal `repeated`, which is itself dropped because of its id.
  const repeated = photo('b', { assetId: 'x' })
  expect(dropDuplicateImagesSync([{ assetId: 'x' }], [repeated, photo('c')])).toBeNull()
})

test('contents decide between photos that look alike, and each file is read once', async () => {
  const [cat, dog] = [photo('cat2'), photo('dog1')]
  const picked = [cat, dog, photo('dog2')]
  const result = await dropDuplicateImagesLatest(() => [photo('cat1')], picked, hasher)
  expect(result).toEqual({ fresh: [dog], skipped: 2 })
  expect(hasher).toHaveBeenCalledTimes(4)
})

test('files above 64 MiB are not read, and are kept', async () => {
  const big = (uri: string, fileSize: number) => photo(uri, { fileSize })
  const check = (size: number) =>
    dropDuplicateImagesLatest(() => [big('cat1', size)], [big('cat2', size)], hasher)
  await expect(check(64 * 1024 * 1024 + 1)).resolves.toMatchObject({ skipped: 0 })
  expect(hasher).not.toHaveBeenCalled()
  await expect(check(64 * 1024 * 1024)).resolves.toMatchObject({ skipped: 1 })
})

test('files that cannot be read count as different', async () => {
  hasher.mockRejectedValueOnce(new Error('gone')).mockResolvedValueOnce('')
  const result = await dropDuplicateImagesLatest(() => [photo('cat1')], [photo('cat2')], hasher)
  expect(result.skipped).toBe(0)
})

test('photos added meanwhile are compared too, in at most three passes', async () => {
  let form = [photo('dog1')]
  const getCurrent = jest.fn(() => form)
  hasher.mockImplementationOnce(async (uri) => {
    form = [...form, photo('cat1')]
    return uri.replace(/\d/, '')
  })
  const result = await dropDuplicateImagesLatest(getCurrent, [photo('cat2')], hasher)
  expect(result).toEqual({ fresh: [], skipped: 1 })
  expect(hasher).toHaveBeenCalledTimes(3)

  const restless = jest.fn(() => [photo('dog1')])
  await dropDuplicateImagesLatest(restless, [photo('cat2')], hasher)
  expect(restless).toHaveBeenCalledTimes(3)
})

test('files that take too long are given up, each after 10 s and all after 15 s', async () => {
  jest.useFakeTimers()
  const current = [photo('a'), photo('b'), photo('c')]
  const done = jest.fn()
  const silent = jest.fn(() => new Promise<null>(() => {}))
  void dropDuplicateImagesLatest(() => current, [photo('d'), photo('e')], silent).then(done)
  await jest.advanceTimersByTimeAsync(9_999)
  expect(silent).toHaveBeenCalledTimes(2)
  await jest.advanceTimersByTimeAsync(1)
  expect(silent).toHaveBeenCalledTimes(3)
  await jest.advanceTimersByTimeAsync(4_999)
  expect(done).not.toHaveBeenCalled()
  await jest.advanceTimersByTimeAsync(1)
  expect(done).toHaveBeenCalledWith({ fresh: [photo('d'), photo('e')], skipped: 0 })
  expect(jest.getTimerCount()).toBe(0)
})
