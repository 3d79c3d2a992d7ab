import { Keyboard, type TextInput } from 'react-native'

/** Puts the cursor into a field and brings up the keyboard. */
export function focusField(field: TextInput | null) {
  // Android's back button closes the keyboard but leaves the field focused. Focusing it again would
  // then have no effect.
  if (!Keyboard.isVisible()) field?.blur()
  field?.focus()
}
