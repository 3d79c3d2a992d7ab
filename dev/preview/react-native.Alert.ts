import type { AlertButton, AlertOptions } from 'react-native'

import { showDialog } from './dialog'

let open: { close: () => void; onDismiss?: () => void } | undefined

/**
 * The system alert: like Android's, it shows at most three buttons and drops the rest, and closes
 * the alert that is open.
 */
const Alert = {
  alert(title: string, message?: string, buttons?: AlertButton[], options?: AlertOptions) {
    const replaced = open
    const end = (answer?: () => void) => () => {
      open = undefined
      answer?.()
    }
    const shown = buttons?.length ? buttons.slice(0, 3) : [{ text: 'OK' }]
    const close = showDialog({
      title,
      message,
      buttons: shown.map((button) => ({
        text: button.text ?? 'OK',
        tone: button.style,
        onPress: end(() => button.onPress?.()),
      })),
      onDismiss: options?.cancelable ? end(options.onDismiss) : undefined,
    })
    open = { close, onDismiss: options?.onDismiss }
    replaced?.close()
    replaced?.onDismiss?.()
  },
}

export default Alert
