export interface DialogButton {
  text: string
  tone?: 'default' | 'cancel' | 'destructive'
  onPress?: () => void
}

interface DialogOptions {
  title: string
  message?: string
  buttons: DialogButton[]
  /** Called when a tap outside or Escape closes the dialog. If missing, they don't close it. */
  onDismiss?: () => void
}

const COLORS = { default: 'accent', cancel: 'muted', destructive: 'danger' } as const

/**
 * Draws a system dialog over the page, as the phone would draw it over the app. Returns the function
 * that closes it.
 */
export function showDialog({ title, message, buttons, onDismiss }: DialogOptions): () => void {
  const layer = document.createElement('div')
  layer.setAttribute('role', 'alertdialog')
  layer.setAttribute('aria-label', title)
  layer.style.cssText =
    'position:fixed;inset:0;z-index:100000;display:flex;align-items:center;justify-content:center;background:#0008;font:15px/1.5 system-ui,sans-serif'
  const card = document.createElement('div')
  card.style.cssText =
    'box-sizing:border-box;width:min(320px,86vw);max-height:80vh;overflow:auto;padding:24px 24px 12px;border-radius:24px;background:rgb(var(--color-surface));color:rgb(var(--color-ink));box-shadow:0 12px 40px #0005'

  const add = (text: string, style: string) => {
    const line = document.createElement('div')
    line.textContent = text
    line.style.cssText = style
    card.append(line)
  }
  add(
    title,
    // Like Android, cuts the title off after two lines.
    'font-size:20px;font-weight:600;margin-bottom:8px;display:-webkit-box;-webkit-box-orient:vertical;-webkit-line-clamp:2;overflow:hidden',
  )
  if (message) add(message, 'white-space:pre-wrap;opacity:0.8')

  const row = document.createElement('div')
  row.style.cssText =
    'display:flex;flex-wrap:wrap;justify-content:flex-end;gap:4px;margin-top:16px' +
    (buttons.length > 3 ? ';flex-direction:column;align-items:stretch' : '')
  card.append(row)

  const close = () => {
    layer.remove()
    removeEventListener('keydown', onKey, true)
  }
  const dismiss = () => {
    if (!onDismiss) return
    close()
    onDismiss()
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') dismiss()
  }
  for (const { text, tone = 'default', onPress } of buttons) {
    const button = document.createElement('button')
    button.textContent = text
    button.style.cssText = `min-height:44px;padding:0 12px;border:0;background:none;font:inherit;font-weight:600;cursor:pointer;color:rgb(var(--color-${COLORS[tone]}))`
    button.onclick = () => {
      close()
      onPress?.()
    }
    row.append(button)
  }
  layer.onclick = (event) => {
    if (event.target === layer) dismiss()
  }
  addEventListener('keydown', onKey, true)
  layer.append(card)
  document.body.append(layer)
  return close
}
