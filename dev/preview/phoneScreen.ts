import { tapGuard } from '@/lib/core/screens/tapOnce'

// Turns off browser behaviour that phones don't have.
const rules = document.createElement('style')
rules.textContent = `
  /* With "display: none", the list of a covered screen would lose its scroll position. */
  [aria-hidden="true"][style*="display: none"] { display: flex !important; visibility: hidden }
  /* Scroll bars would take space from a layout that is made for the whole window. */
  * { scrollbar-width: none }
  /* On a phone, a text in a row shrinks only if it is told to. A browser always lets it. */
  :where([dir="auto"]) { flex-shrink: 0; max-width: 100% }
`
document.head.append(rules)

// When a dialog closes, the focus returns to the page: the browser must not scroll there.
const { focus } = HTMLElement.prototype
HTMLElement.prototype.focus = function (options) {
  focus.call(this, { preventScroll: true, ...options })
}

// React Native's touch events name it "timestamp".
Object.defineProperty(UIEvent.prototype, 'timestamp', {
  get(this: UIEvent) {
    return this.timeStamp
  },
})

// On a phone, a touch that the app's root view captures presses no button. A browser would still
// send a click.
document.addEventListener(
  'touchend',
  (event) => {
    const nativeEvent = event as TouchEvent & { timestamp: number }
    if (tapGuard.onStartShouldSetResponderCapture({ nativeEvent })) event.preventDefault()
  },
  { passive: false },
)
