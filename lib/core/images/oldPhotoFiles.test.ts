import { saveDraft } from '@/lib/core/forms/drafts'
import { deleteOldPhotoFiles } from '@/lib/core/images/oldPhotoFiles'

jest.mock('@react-native-async-storage/async-storage', () =>
  jest.requireActual('@react-native-async-storage/async-storage/jest/async-storage-mock'),
)

/** The age in hours of each file in the cache, by its folder. */
const mockCache: Record<string, Record<string, number>> = {
  '': { 'shared_old.jpg': 25, 'shared_new.jpg': 23, 'other.jpg': 25 },
  ImagePicker: { 'old.jpg': 25, 'new.jpg': 23, 'drafted.jpg': 25 },
}
jest.mock('expo-file-system', () => {
  class File {
    folder: string
    name: string
    constructor(folder: string, name: string) {
      this.folder = folder
      this.name = name
    }
    get lastModified() {
      return Date.now() - mockCache[this.folder]![this.name]! * 3_600_000
    }
    delete() {
      delete mockCache[this.folder]![this.name]
    }
  }
  class Directory {
    name: string
    constructor(_cache: string, name = '') {
      this.name = name
    }
    list() {
      const files = Object.keys(mockCache[this.name]!).map((name) => new File(this.name, name))
      return this.name ? files : [new Directory('cache', 'ImagePicker'), ...files]
    }
  }
  return { File, Directory, Paths: { cache: 'cache' } }
})

test('photos that were picked or shared in earlier runs do not stay on the phone', async () => {
  const settle = () => new Promise((done) => setImmediate(done))
  await saveDraft('listing', 'me', { photos: ['file:///cache/ImagePicker/drafted.jpg'] })
  deleteOldPhotoFiles()
  await settle()
  expect(mockCache).toEqual({
    '': { 'shared_new.jpg': 23, 'other.jpg': 25 },
    ImagePicker: { 'new.jpg': 23, 'drafted.jpg': 25 },
  })
  // From the first pick on, an open form may hold photos of any age.
  mockCache.ImagePicker = { 'inForm.jpg': 25 }
  deleteOldPhotoFiles()
  await settle()
  expect(mockCache.ImagePicker).toEqual({ 'inForm.jpg': 25 })
})
