import * as picker from 'expo-image-picker'

export {
  launchCameraAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
} from 'expo-image-picker'

/** The browser's file dialog as the photo library, with an id for each photo as a phone has it. */
export async function launchImageLibraryAsync(
  options?: picker.ImagePickerOptions,
): Promise<picker.ImagePickerResult> {
  const result = await picker.launchImageLibraryAsync(options)
  if (result.canceled) return result
  return {
    ...result,
    assets: result.assets.map((asset) => ({
      ...asset,
      assetId: asset.file && `${asset.file.name}:${asset.file.size}:${asset.file.lastModified}`,
    })),
  }
}
