import { KeyboardAvoidingView, type ViewProps } from 'react-native'

import { useKeyboardVisible } from '@/lib/core/screens/keyboardVisible'

/** Fills its place, and keeps what it holds above the keyboard. */
export function AboveKeyboard({ style, children }: Pick<ViewProps, 'style' | 'children'>) {
  return (
    <KeyboardAvoidingView
      behavior="padding"
      // Android tells of a closed keyboard with a height that leaves out the system's bars: a gap.
      enabled={useKeyboardVisible()}
      style={[{ flex: 1 }, style]}
    >
      {children}
    </KeyboardAvoidingView>
  )
}
