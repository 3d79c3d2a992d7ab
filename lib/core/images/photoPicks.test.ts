import { act, renderHook } from '@testing-library/react-native'
import * as ImagePicker from 'expo-image-picker'
import { useState } from 'react'
import { Alert } from 'react-native'

import type { PickedImage } from '@/lib/core/images/albumPicker'
import { pickPhoto, usePhotoPicks } from '@/lib/core/images/photoPicks'
import { i18n } from '@/lib/core/texts/i18n'
import { toast } from '@/lib/core/toast'

jest.mock('@/lib/core/toast', () => ({ toast: jest.fn() }))
jest.mock('expo-image-picker', () => ({
  requestCameraPermissionsAsync: jest.fn(),
  requestMediaLibraryPermissionsAsync: jest.fn(),
  launchImageLibraryAsync: jest.fn(),
}))

const photo = (assetId: string): PickedImage => ({ uri: assetId, width: 4, height: 3, assetId })
const idsOf = (photos: readonly object[]) =>
  photos.map((one) => ('uri' in one ? one.uri : 'stored'))

beforeAll(() => i18n.changeLanguage('en'))
beforeEach(() => jest.clearAllMocks())

/** A form of two items with room for three photos each. The first already has an uploaded one. */
function openForm() {
  return renderHook(() => {
    const [items, setItems] = useState<
      Record<string, (PickedImage | { path: string; width: number })[]>
    >({
      figure: [{ path: 'stored.jpg', width: 4 }],
      stand: [],
    })
    const picks = usePhotoPicks<string>({
      max: 3,
      current: (item) => items[item],
      add: (photos, item) =>
        setItems((all) => ({ ...all, [item]: [...(all[item] ?? []), ...photos] })),
    })
    const remove = (item: string) => setItems(({ [item]: _gone, ...others }) => others)
    return { items, picks, remove }
  }).result
}

test('two picks before the form renders neither overfill it nor repeat a photo', () => {
  const form = openForm()
  act(() => {
    form.current.picks.addPhotos([photo('a')], 'figure')
    form.current.picks.addPhotos([photo('a'), photo('b'), photo('c')], 'figure')
    form.current.picks.addPhotos([photo('a')], 'stand')
  })
  expect(idsOf(form.current.items.figure!)).toEqual(['stored', 'a', 'b'])
  expect(idsOf(form.current.items.stand!)).toEqual(['a'])
  expect(jest.mocked(toast).mock.calls).toEqual([['Skipped 1 duplicate photo', 'info']])
})

test('photos for an item that was removed meanwhile are dropped', () => {
  const form = openForm()
  act(() => form.current.remove('stand'))
  act(() => form.current.picks.addPhotos([photo('a')], 'stand'))
  expect(form.current.items).toEqual({ figure: [{ path: 'stored.jpg', width: 4 }] })
})

test('a full form opens no picker', () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const form = openForm()
  act(() => form.current.picks.addPhotos([photo('a'), photo('b')], 'figure'))
  act(() => form.current.picks.pick('figure'))
  expect(alert).not.toHaveBeenCalled()
  act(() => form.current.picks.pick('stand'))
  expect(alert).toHaveBeenCalledTimes(1)
})

test('a form can’t be submitted until the system has read the chosen photos', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  let read = (_: ImagePicker.ImagePickerResult) => {}
  const library = jest.mocked(ImagePicker.launchImageLibraryAsync)
  library.mockReturnValueOnce(new Promise((resolve) => (read = resolve)))
  const form = openForm()
  act(() => form.current.picks.pick('stand'))
  await act(async () => alert.mock.lastCall?.[2]?.[1]?.onPress?.())
  expect(form.current.picks.picking).toBe(true)
  expect(form.current.picks.blockIfPicking()).toBe(true)

  await act(async () =>
    read({ canceled: false, assets: [photo('a') as ImagePicker.ImagePickerAsset] }),
  )
  expect(idsOf(form.current.items.stand!)).toEqual(['a'])
  expect(form.current.picks.picking).toBe(false)
  expect(form.current.picks.blockIfPicking()).toBe(false)
})

test('a form can’t be submitted while the camera opens, but again once access is refused', async () => {
  jest.spyOn(Alert, 'alert').mockImplementation()
  let answer = (_: ImagePicker.CameraPermissionResponse) => {}
  const access = jest.mocked(ImagePicker.requestCameraPermissionsAsync)
  access.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const form = openForm()
  act(() => void form.current.picks.takePhoto('stand'))
  expect(form.current.picks.picking).toBe(true)
  expect(form.current.picks.blockIfPicking()).toBe(true)

  await act(async () => answer({ granted: false } as ImagePicker.CameraPermissionResponse))
  expect(form.current.picks.picking).toBe(false)
  expect(form.current.picks.blockIfPicking()).toBe(false)
})

test('one photo: null without access, and a failure is shown', async () => {
  const alert = jest.spyOn(Alert, 'alert').mockImplementation()
  const permission = { title: 'Photo access needed', body: 'Enable it in the settings.' }
  const access = jest.mocked(ImagePicker.requestMediaLibraryPermissionsAsync)
  const library = jest.mocked(ImagePicker.launchImageLibraryAsync)

  access.mockResolvedValue({ granted: false } as ImagePicker.MediaLibraryPermissionResponse)
  expect(await pickPhoto({ permission })).toBeNull()
  expect(alert).toHaveBeenLastCalledWith(permission.title, permission.body)
  expect(library).not.toHaveBeenCalled()

  library.mockResolvedValueOnce({ canceled: true, assets: null })
  expect(await pickPhoto()).toBeNull()
  expect(alert).toHaveBeenCalledTimes(1)

  jest.spyOn(console, 'error').mockImplementation(() => {})
  library.mockRejectedValueOnce(new Error('no activity'))
  expect(await pickPhoto()).toBeNull()
  expect(alert).toHaveBeenCalledTimes(2)
})
