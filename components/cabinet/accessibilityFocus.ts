import type { RefObject } from 'react'
import { AccessibilityInfo, type View } from 'react-native'

/** Moves the screen reader's focus to a control. */
export function focusOn(control: RefObject<View | null>) {
  if (control.current) AccessibilityInfo.sendAccessibilityEvent(control.current, 'focus')
}
