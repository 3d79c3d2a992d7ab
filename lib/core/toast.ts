export type ToastType = 'success' | 'error' | 'info'

export interface Toast {
  id: number
  message: string
  type: ToastType
}

type Listener = (toast: Toast) => void

let sent = 0
let listeners: readonly Listener[] = []

/** Shows a short message at the bottom of the screen. */
export function toast(message: string, type: ToastType = 'success'): void {
  const next = { id: ++sent, message, type }
  for (const listener of listeners) listener(next)
}

export function subscribeToast(listener: Listener): () => void {
  listeners = [...listeners, listener]
  return () => {
    listeners = listeners.filter((other) => other !== listener)
  }
}
