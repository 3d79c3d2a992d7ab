// Runs in the measured page before the app's own code, and gives it `window.bench`.
const PERFORMED_WORK = 1

const bench = {
  /** When the last touch on something began. */
  tappedAt: undefined,
  /** From a tap to the frame that shows its heart changed. */
  heartTimes: [],
  /** While a list stands here: the post of every card that rendered. */
  renderedCards: undefined,

  /** The list that fills the screen. */
  list: () =>
    [...document.querySelectorAll('div')]
      .filter((box) => getComputedStyle(box).overflowY === 'auto')
      .sort((a, b) => b.scrollHeight - a.scrollHeight)[0],

  watchHeart(button) {
    new MutationObserver(() => {
      if (bench.tappedAt === undefined) return
      const start = bench.tappedAt
      bench.tappedAt = undefined
      requestAnimationFrame(() => bench.heartTimes.push(performance.now() - start))
    }).observe(button, { childList: true, characterData: true, subtree: true })
  },
}
addEventListener('click', ({ timeStamp }) => (bench.tappedAt = timeStamp), { capture: true })

/** The one widget that is told whether the like of its post is being written draws the card. */
const isCard = ({ type, memoizedProps: props }) =>
  typeof type === 'function' && typeof props?.likePending === 'boolean' && !!props.item

function noteCards(fiber) {
  if (isCard(fiber) && fiber.flags & PERFORMED_WORK) {
    bench.renderedCards.push(fiber.memoizedProps.item.id)
  }
  // React passes over what has not changed, and keeps its children.
  if (fiber.alternate?.child === fiber.child) return
  for (let child = fiber.child; child; child = child.sibling) noteCards(child)
}

// React tells its developer tools of every change that it has drawn.
window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
  supportsFiber: true,
  inject: () => 1,
  onCommitFiberRoot: (_renderer, root) => bench.renderedCards && noteCards(root.current),
  onCommitFiberUnmount() {},
}
window.bench = bench
