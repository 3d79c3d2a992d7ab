import { fireEvent, render } from '@testing-library/react-native'

import { PhotoGrid } from '@/components/post/PhotoGrid'
import type { PostMedia } from '@/lib/post/postMedia'

test('a photo can be removed without a finger on the screen', () => {
  const removeImg = jest.fn()
  const photo = { uri: 'file:///mika.jpg', width: 800, height: 600 }
  const media = { imgs: [photo], crop: {}, removeImg } as unknown as PostMedia
  const { getByLabelText } = render(
    <PhotoGrid media={media} hint="" scrollableRef={undefined as never} />,
  )
  const button = getByLabelText('移除這張照片')
  expect(button.props.accessibilityActions).toMatchObject([{ name: 'activate' }])
  fireEvent(button, 'accessibilityAction', { nativeEvent: { actionName: 'activate' } })
  expect(removeImg).toHaveBeenCalledWith(photo.uri)
})
