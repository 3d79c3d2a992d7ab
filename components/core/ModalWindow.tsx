import { Modal, View, type GestureResponderEvent, type ModalProps } from 'react-native'

import { ScreenTop } from '@/lib/core/screens/screenTop'

/**
 * A window over the whole screen. React Native also offers the drags in it to the screen that it
 * belongs to, which would take one from the left edge for a swipe back.
 */
export const ModalWindow = (modal: ModalProps) => (
  <View style={{ position: 'absolute' }} onMoveShouldSetResponder={keepDrag}>
    <ScreenTop value={0}>
      <Modal statusBarTranslucent navigationBarTranslucent {...modal} />
    </ScreenTop>
  </View>
)

function keepDrag(event: GestureResponderEvent) {
  event.stopPropagation()
  return false
}
