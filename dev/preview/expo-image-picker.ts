import * as picker from 'expo-image-picker'

export {
  launchCameraAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
} from 'expo-image-picker'

/**
 * Uses the browser's file dialog as the photo library. Adds an id to each photo, as old phones do. On
 * newer ones, repeated photos are found by their files, which can't be compared here.
 */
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
