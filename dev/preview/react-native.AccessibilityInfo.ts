// @ts-expect-error The framework's browser build has no types.
import AccessibilityInfo from 'react-native-web/dist/exports/AccessibilityInfo/index'

/** Browsers have one focus, for screen readers and keys alike. */
export default {
  ...AccessibilityInfo,
  sendAccessibilityEvent: (control: HTMLElement, type: string) => {
    if (type === 'focus') control.focus()
  },
}
