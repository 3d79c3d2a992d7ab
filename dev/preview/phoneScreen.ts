import { tapGuard } from '@/lib/core/screens/tapOnce'

// What a browser does to a page and a phone doesn't do to its screens.
const rules = document.createElement('style')
rules.textContent = `
  /* A covered screen is taken out of the layout, and its list loses its place. */
  [aria-hidden="true"][style*="display: none"] { display: flex !important; visibility: hidden }
  /* Scroll bars take room from what the app sized for the whole window. */
  * { scrollbar-width: none }
`
document.head.append(rules)

// A dialog that closes gives the focus back, and the browser scrolls to where it went.
const { focus } = HTMLElement.prototype
HTMLElement.prototype.focus = function (options) {
  focus.call(this, { preventScroll: true, ...options })
}

// Phones call it so.
Object.defineProperty(UIEvent.prototype, 'timestamp', {
  get(this: UIEvent) {
    return this.timeStamp
  },
})

// What the app's root takes presses nothing on a phone. A browser would click all the same.
document.addEventListener(
  'touchend',
  (event) => {
    const nativeEvent = event as TouchEvent & { timestamp: number }
    if (tapGuard.onStartShouldSetResponderCapture({ nativeEvent })) event.preventDefault()
  },
  { passive: false },
)
