import { Alert } from 'react-native'

import { isAppInFront, whenAppIsInFront } from '@/lib/core/screens/foreground'
import { endAlertTap, isStillTapping } from '@/lib/core/screens/tapOnce'

interface OpenAlert {
  /** What it says, if it only has to be read; null if it has buttons of its own. */
  notice: string | null
  isReplaced: boolean
  show: () => void
}

/**
 * Lets members see every system alert. Android shows one at a time: a newer one closes it unread,
 * and it comes back here once the newer one is answered. What is raised while the app is in the
 * background would never show, so it waits.
 */
export function keepAlerts(): void {
  const showNow = Alert.alert
  /** The alerts that nobody has answered yet, the newest last. */
  let open: readonly OpenAlert[] = []
  /** The alert that has come under the finger when another one was answered. */
  let uncovered: OpenAlert | undefined

  function uncover() {
    uncovered = open.at(-1)
    if (!uncovered) return
    endAlertTap()
    if (uncovered.isReplaced) uncovered.show()
  }

  Alert.alert = (title, message, buttons, options) => {
    function end(answer?: () => void) {
      // The second half of a double tap has hit this alert before anybody has read it.
      if (alert === uncovered && isStillTapping()) return alert.show()
      open = open.filter((other) => other !== alert)
      answer?.()
      // Later, because the answer may raise another alert, which comes first.
      setTimeout(uncover)
    }
    const endingButtons = (buttons ?? [{}]).map(({ onPress, ...button }) => ({
      ...button,
      onPress: () => end(onPress),
    }))
    function onDismiss() {
      if (alert !== open.at(-1)) alert.isReplaced = true
      else if (isAppInFront()) end(options?.onDismiss)
      // Android has recreated the activity, for instance after the font size was changed.
      else alert.show()
    }
    const notice = buttons ? null : `${title}\n${message}`
    const alert: OpenAlert = {
      notice,
      isReplaced: false,
      show() {
        alert.isReplaced = false
        void whenAppIsInFront().then(() => {
          // Android puts dialogs that open at once on top of each other.
          if (alert !== open.at(-1)) alert.isReplaced = true
          else showNow(title, message, endingButtons, { ...options, onDismiss })
        })
      },
    }
    // The same failure of several requests has to be read only once.
    const others = open.filter((other) => notice === null || other.notice !== notice)
    open = [...others, alert]
    alert.show()
  }
}
