/** In place of `expo-image-manipulator`: every picture comes out as the same small one. */
const file = { uri: 'file:///small', width: 800, height: 600, base64: btoa('JPEG') }
const image = { saveAsync: async () => file, release: () => {} }
const context = {
  resize: () => {},
  crop: () => {},
  renderAsync: async () => image,
  release: () => {},
}

export const SaveFormat = { JPEG: 'jpeg' }
export const ImageManipulator = { manipulate: () => context }
