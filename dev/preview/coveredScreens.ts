// A covered screen is taken out of the layout here, and its list loses its place. On the phone it
// keeps its size.
const rule = document.createElement('style')
rule.textContent =
  '[aria-hidden="true"][style*="display: none"] { display: flex !important; visibility: hidden }'
document.head.append(rule)
