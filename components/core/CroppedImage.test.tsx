import { fireEvent, render } from '@testing-library/react-native'
import { Image } from 'expo-image'
import { StyleSheet } from 'react-native'

import { CroppedImage } from '@/components/core/CroppedImage'

const CROP = { x: 0.25, y: 0.1, w: 0.5, h: 0.8 }

const draw = (image: React.ReactElement) => {
  const view = render(image)
  const shown = () => view.UNSAFE_getByType(Image)
  const { width, height, left, top } = StyleSheet.flatten(shown().props.style)
  return { ...view, shown, place: { width, height, left, top } }
}

test('a crop fills the view, and its centre is in the centre of the view', () => {
  // 1000 by 800 pixels of the image are shown 100 wide and 100 high: scale 1/8.
  const { place } = draw(<CroppedImage uri="a" crop={CROP} size={100} imgW={2000} imgH={1000} />)
  expect(place).toEqual({ width: 250, height: 125, left: -75, top: -12.5 })
})

test('a crop of an image of unknown size is stretched to the view', () => {
  const { place } = draw(<CroppedImage uri="a" crop={CROP} size={100} aspectRatio={2} />)
  expect(place).toEqual({ width: 200, height: 62.5, left: -50, top: -6.25 })
})

test('the fallback is shown when the image does not load', () => {
  const { shown, rerender } = draw(<CroppedImage uri="a" crop={null} size={9} />)
  const address = () => shown().props.source
  fireEvent(shown(), 'error')
  expect(address()).toBe('a')

  rerender(<CroppedImage uri="a" crop={null} size={9} fallbackUri="b" />)
  expect(address()).toBe('a')
  fireEvent(shown(), 'error')
  expect(address()).toBe('b')
  rerender(<CroppedImage uri="c" crop={null} size={9} fallbackUri="b" />)
  expect(address()).toBe('c')
})
