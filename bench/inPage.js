// Runs in the measured page before the app's own code, and defines `window.bench` there.
const PERFORMED_WORK = 1

const bench = {
  /** The time stamp of the last click. Cleared once a heart has changed. */
  tappedAt: undefined,
  /** Milliseconds from each tap on a heart to the frame that shows its change. */
  heartTimes: [],
  /** The post ids of the cards that have rendered; undefined while they aren't recorded. */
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

/** Whether a fiber is a post's card: only that has both props, `likePending` and `item`. */
const isCard = ({ type, memoizedProps: props }) =>
  typeof type === 'function' && typeof props?.likePending === 'boolean' && !!props.item

function noteCards(fiber) {
  if (isCard(fiber) && fiber.flags & PERFORMED_WORK) {
    bench.renderedCards.push(fiber.memoizedProps.item.id)
  }
  // Where nothing has changed, React skips the component and keeps its child.
  if (fiber.alternate?.child === fiber.child) return
  for (let child = fiber.child; child; child = child.sibling) noteCards(child)
}

// React reports each commit to this hook of its developer tools.
window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
  supportsFiber: true,
  inject: () => 1,
  onCommitFiberRoot: (_renderer, root) => bench.renderedCards && noteCards(root.current),
  onCommitFiberUnmount() {},
}
window.bench = bench
