import { deleteOldPhotoFiles } from '@/lib/core/images/oldPhotoFiles'

/** The age in hours of each file in the cache, by its folder. */
const mockCache: Record<string, Record<string, number>> = {
  '': { 'shared_old.jpg': 25, 'shared_new.jpg': 23, 'other.jpg': 25 },
  ImagePicker: { 'old.jpg': 25, 'new.jpg': 23 },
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

test('photos that were picked or shared in earlier runs do not stay on the phone', () => {
  deleteOldPhotoFiles()
  expect(mockCache).toEqual({
    '': { 'shared_new.jpg': 23, 'other.jpg': 25 },
    ImagePicker: { 'new.jpg': 23 },
  })
  // From the first pick on, an open form may hold photos of any age.
  mockCache.ImagePicker = { 'inForm.jpg': 25 }
  deleteOldPhotoFiles()
  expect(mockCache.ImagePicker).toEqual({ 'inForm.jpg': 25 })
})
