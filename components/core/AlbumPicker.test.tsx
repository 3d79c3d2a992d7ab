import { act, render } from '@testing-library/react-native'
import * as ImagePicker from 'expo-image-picker'
import { Alert, type AlertButton } from 'react-native'

import { AlbumPicker } from '@/components/core/AlbumPicker'
import { setFailureReporter } from '@/lib/core/texts/errors'
import { i18n } from '@/lib/core/texts/i18n'

jest.mock('expo-image-picker', () => ({
  requestCameraPermissionsAsync: jest.fn(),
  launchCameraAsync: jest.fn(),
  launchImageLibraryAsync: jest.fn(),
}))

const camera = jest.mocked(ImagePicker.launchCameraAsync)
const library = jest.mocked(ImagePicker.launchImageLibraryAsync)
const permission = jest.mocked(ImagePicker.requestCameraPermissionsAsync)
const onPicked = jest.fn()
const onClose = jest.fn()
const alert = jest.spyOn(Alert, 'alert').mockImplementation()
const reported = jest.fn()

const photos = (...uris: string[]) =>
  ({
    canceled: false,
    assets: uris.map((uri) => ({ uri, width: 4, height: 3, assetId: `id-${uri}`, fileSize: 9 })),
  }) as ImagePicker.ImagePickerSuccessResult
const CANCELED = { canceled: true, assets: null } as const

beforeEach(() => {
  jest.clearAllMocks()
  jest.spyOn(console, 'error').mockImplementation(() => {})
  setFailureReporter(reported)
})
afterAll(() => setFailureReporter(undefined))

const picker = (props: { visible?: boolean; max?: number; showCameraTile?: boolean } = {}) => (
  <AlbumPicker visible max={2} onPicked={onPicked} onClose={onClose} {...props} />
)

type Answer = 'compose:album.camera' | 'compose:album.fromLibrary' | 'common:action.cancel'

/** Opens the picker and answers its question; null dismisses it. */
async function open(answer: Answer | null, max = 2) {
  const view = render(picker({ max }))
  const [, , buttons, options] = alert.mock.lastCall ?? []
  await act(async () => {
    if (answer === null) options?.onDismiss?.()
    else buttons?.find(({ text }: AlertButton) => text === i18n.t(answer))?.onPress?.()
  })
  return view
}

test('photos from the library keep their order, and are cut to the number that fits', async () => {
  library.mockResolvedValue(photos('a', 'b', 'c'))
  await open('compose:album.fromLibrary')
  expect(library).toHaveBeenCalledWith(expect.objectContaining({ selectionLimit: 2 }))
  expect(onPicked).toHaveBeenCalledWith([
    { uri: 'a', width: 4, height: 3, assetId: 'id-a', fileName: null, fileSize: 9 },
    expect.objectContaining({ uri: 'b' }),
  ])
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a full form still opens the library, but gets no photo', async () => {
  library.mockResolvedValue(photos('a'))
  await open('compose:album.fromLibrary', 0)
  expect(library).toHaveBeenCalledWith(expect.objectContaining({ selectionLimit: 1 }))
  expect(onPicked).toHaveBeenCalledWith([])
})

test('the camera gives one photo, when it may be used', async () => {
  permission.mockResolvedValueOnce({ granted: true } as ImagePicker.CameraPermissionResponse)
  camera.mockResolvedValue(photos('shot'))
  await open('compose:album.camera')
  expect(onPicked).toHaveBeenCalledWith([{ uri: 'shot', width: 4, height: 3 }])

  permission.mockResolvedValueOnce({ granted: false } as ImagePicker.CameraPermissionResponse)
  await open('compose:album.camera')
  expect(camera).toHaveBeenCalledTimes(1)
  expect(alert).toHaveBeenLastCalledWith(
    i18n.t('compose:permission.cameraTitle'),
    i18n.t('compose:permission.cameraBody'),
  )
  expect(onClose).toHaveBeenCalledTimes(2)
  expect(reported).not.toHaveBeenCalled()
})

test.each<Answer | null>([null, 'common:action.cancel', 'compose:album.fromLibrary'])(
  'cancelling at %s closes the picker',
  async (answer) => {
    library.mockResolvedValue(CANCELED)
    await open(answer)
    expect(onClose).toHaveBeenCalledTimes(1)
    expect(onPicked).not.toHaveBeenCalled()
  },
)

test('a failure is reported and shown to the member', async () => {
  const failure = new Error('no activity')
  library.mockRejectedValue(failure)
  await open('compose:album.fromLibrary')
  expect(reported.mock.calls[0].slice(0, 2)).toEqual([
    failure,
    'AlbumPicker system picker failed: android library',
  ])
  expect(alert).toHaveBeenLastCalledWith(
    i18n.t('compose:album.openFailed'),
    i18n.t('common:error.tryLater'),
  )
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a picker closed by its parent ignores a late result', async () => {
  let answer = (_: ImagePicker.ImagePickerResult) => {}
  library.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { rerender } = render(picker({ showCameraTile: false }))
  expect(alert).not.toHaveBeenCalled()
  rerender(picker({ visible: false }))
  await act(async () => answer(photos('a')))
  expect(onPicked).not.toHaveBeenCalled()
  expect(onClose).not.toHaveBeenCalled()
})
