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
