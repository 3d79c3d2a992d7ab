import { KeyboardAvoidingView, type ViewProps } from 'react-native'

import { useKeyboardVisible } from '@/lib/core/screens/keyboardVisible'

/** Fills its parent, and keeps its content above the keyboard. */
export function AboveKeyboard({ style, children }: Pick<ViewProps, 'style' | 'children'>) {
  return (
    <KeyboardAvoidingView
      behavior="padding"
      // Always a view of its own: Android would otherwise move the content of a sheet into a new one
      // as soon as it closes, since its `pointerEvents` change.
      collapsable={false}
      // Disabled while the keyboard is closed: the position that Android then reports leaves out
      // the system's bars, which would cause a gap.
      enabled={useKeyboardVisible()}
      style={[{ flex: 1 }, style]}
    >
      {children}
    </KeyboardAvoidingView>
  )
}
