import type { RefObject } from 'react'
import { AccessibilityInfo, type View } from 'react-native'

/** Takes a screen reader to a control. */
export function focusOn(control: RefObject<View | null>) {
  if (control.current) AccessibilityInfo.sendAccessibilityEvent(control.current, 'focus')
}
