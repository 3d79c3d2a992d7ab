import { AppState } from 'react-native'

export const isAppInFront = () => AppState.currentState !== 'background'

/** Resolves once the app is in the foreground. What disappears by itself would be missed before. */
export const whenAppIsInFront = () =>
  new Promise<void>((resolve) => {
    if (isAppInFront()) return resolve()
    const subscription = AppState.addEventListener('change', (state) => {
      if (state !== 'active') return
      subscription.remove()
      resolve()
    })
  })

/**
 * Calls `onLate` after `ms`, unless the returned function is called before. The time starts anew
 * when the app comes back from the background: there, the phone may hold back what is being waited
 * for, and an ordinary timer that is overdue would fire at once on return.
 */
export function startTimeoutInFront(ms: number, onLate: () => void): () => void {
  const start = () =>
    setTimeout(() => {
      stop()
      onLate()
    }, ms)
  let timer = start()
  const foreground = AppState.addEventListener('change', (state) => {
    if (state !== 'active') return
    clearTimeout(timer)
    timer = start()
  })
  function stop() {
    clearTimeout(timer)
    foreground.remove()
  }
  return stop
}
