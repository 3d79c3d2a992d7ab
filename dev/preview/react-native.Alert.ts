import type { AlertButton, AlertOptions } from 'react-native'

import { showDialog } from './dialog'

/** The system alert: like Android's, it shows at most three buttons and drops the rest. */
const Alert = {
  alert(title: string, message?: string, buttons?: AlertButton[], options?: AlertOptions) {
    const shown = buttons?.length ? buttons.slice(0, 3) : [{ text: 'OK' }]
    showDialog({
      title,
      message,
      buttons: shown.map((button) => ({
        text: button.text ?? 'OK',
        tone: button.style,
        onPress: () => button.onPress?.(),
      })),
      onDismiss: options?.cancelable ? () => options.onDismiss?.() : undefined,
    })
  },
}

export default Alert
