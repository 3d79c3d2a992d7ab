import * as ImagePicker from 'expo-image-picker'
import { Alert } from 'react-native'

import { deleteOldPhotoFiles } from '@/lib/core/images/oldPhotoFiles'
import { reportBackgroundFailure, userMessage } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

/** A photo from the system's picker or camera. The last three fields help to find duplicates. */
export interface PickedImage {
  uri: string
  width: number
  height: number
  assetId?: string | null
  fileName?: string | null
  fileSize?: number | null
}

export function askAndroidSource(): Promise<'camera' | 'library' | 'cancel'> {
  return new Promise((resolve) => {
    Alert.alert(
      i18n.t('compose:album.sourceTitle'),
      undefined,
      [
        { text: i18n.t('compose:album.camera'), onPress: () => resolve('camera') },
        { text: i18n.t('compose:album.fromLibrary'), onPress: () => resolve('library') },
        {
          text: i18n.t('common:action.cancel'),
          style: 'cancel',
          onPress: () => resolve('cancel'),
        },
      ],
      { cancelable: true, onDismiss: () => resolve('cancel') },
    )
  })
}

interface AlbumRun {
  max: number
  offersCamera: boolean
  /** False once the screen that opened the picker is closed: later results are dropped. */
  isCurrent: () => boolean
  /** Called when the member has chosen between camera and library. */
  onSourceChosen?: () => void
  onPicked: (images: PickedImage[]) => void
  onClose: () => void
}

/** Asks for photos with the system's own dialogs, from the first question to the result. */
export async function pickFromAlbum(run: AlbumRun): Promise<void> {
  const { max, offersCamera, isCurrent, onSourceChosen, onPicked, onClose } = run
  deleteOldPhotoFiles()
  let stage = 'library'
  try {
    if (offersCamera) {
      stage = 'ask-source'
      const source = await askAndroidSource()
      if (!isCurrent()) return
      if (source === 'cancel') return onClose()
      onSourceChosen?.()
      if (source === 'camera') {
        stage = 'camera-permission'
        const { granted } = await ImagePicker.requestCameraPermissionsAsync()
        if (!isCurrent()) return
        if (!granted) {
          Alert.alert(
            i18n.t('compose:permission.cameraTitle'),
            i18n.t('compose:permission.cameraBody'),
          )
          return onClose()
        }
        stage = 'camera'
        const shot = await ImagePicker.launchCameraAsync({ mediaTypes: ['images'], quality: 1 })
        if (!isCurrent()) return
        stage = 'handle-result'
        if (!shot.canceled) {
          onPicked(
            shot.assets.slice(0, 1).map(({ uri, width, height }) => ({ uri, width, height })),
          )
        }
        return onClose()
      }
    }

    stage = 'library'
    const choice = await ImagePicker.launchImageLibraryAsync({
      mediaTypes: ['images'],
      allowsMultipleSelection: true,
      selectionLimit: Math.max(1, max),
      quality: 1,
    })
    if (!isCurrent()) return
    stage = 'handle-result'
    if (!choice.canceled) onPicked(choice.assets.slice(0, Math.max(0, max)).map(toPickedImage))
    onClose()
  } catch (error) {
    if (!isCurrent()) return
    reportBackgroundFailure(error, `AlbumPicker system picker failed: android ${stage}`)
    Alert.alert(
      i18n.t('compose:album.openFailed'),
      userMessage(error, i18n.t('common:error.tryLater')),
    )
    onClose()
  }
}

const toPickedImage = (asset: ImagePicker.ImagePickerAsset): PickedImage => ({
  uri: asset.uri,
  width: asset.width,
  height: asset.height,
  assetId: asset.assetId ?? null,
  fileName: asset.fileName ?? null,
  fileSize: asset.fileSize ?? null,
})
