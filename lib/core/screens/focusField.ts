import {
  codegenNativeCommands,
  Keyboard,
  Platform,
  TextInput,
  type GestureResponderEvent,
  type HostInstance,
} from 'react-native'

interface FieldCommands {
  focus: (field: HostInstance) => void
}

/** Puts the cursor into a field and brings up the keyboard. */
export function focusField(field: TextInput | null) {
  // Android's back button closes the keyboard but leaves the field focused. Focusing it again would
  // then have no effect.
  if (!Keyboard.isVisible()) field?.blur()
  field?.focus()
}

/**
 * The `onPress` of each text field. After the back button has closed the keyboard, Android 9 and older
 * don't show it again for a tap, and React Native doesn't focus a field that still has the focus. Here
 * the field isn't blurred first: that would also end a selection, and close the menu to paste.
 */
export function reopenKeyboard({ currentTarget }: GestureResponderEvent) {
  if (Number(Platform.Version) < 29 && TextInput.State.currentlyFocusedInput() === currentTarget) {
    codegenNativeCommands<FieldCommands>({ supportedCommands: ['focus'] }).focus(currentTarget)
  }
}
