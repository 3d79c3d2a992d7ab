import { use } from 'react'
import { KeyboardAvoidingView, type ViewProps } from 'react-native'

import { ScreenTop } from '@/lib/core/screens/screenTop'

/** Fills its parent, and keeps its content above the keyboard. */
export function AboveKeyboard({ style, children }: Pick<ViewProps, 'style' | 'children'>) {
  return (
    <KeyboardAvoidingView
      behavior="padding"
      keyboardVerticalOffset={use(ScreenTop)}
      // Always a view of its own: Android would otherwise move the content of a sheet into a new one
      // as soon as it closes, since its `pointerEvents` change.
      collapsable={false}
      style={[{ flex: 1 }, style]}
    >
      {children}
    </KeyboardAvoidingView>
  )
}
