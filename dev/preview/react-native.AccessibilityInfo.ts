// @ts-expect-error React Native Web has no types.
import AccessibilityInfo from 'react-native-web/dist/exports/AccessibilityInfo/index'

/** Browsers have the same focus for screen readers and for the keyboard. */
export default {
  ...AccessibilityInfo,
  sendAccessibilityEvent: (control: HTMLElement, type: string) => {
    if (type === 'focus') control.focus()
  },
}
