// Runs in the measured page before its own code, and gives it `window.bench`.
const PERFORMED_WORK = 1

const bench = {
  /** The times at which frames were drawn. */
  frames: [],
  watchFrames() {
    const draw = (time) => {
      bench.frames.push(time)
      requestAnimationFrame(draw)
    }
    requestAnimationFrame(draw)
  },

  /** The posts whose cards rendered. */
  renderedCards: [],
}

/** The widget that draws one post is the one that is told whether its like is being written. */
const isCard = ({ tag, memoizedProps: props }) =>
  typeof tag === 'number' && typeof props?.likePending === 'boolean' && !!props.item

function noteCards(fiber) {
  const before = fiber.alternate
  if (isCard(fiber) && typeof fiber.type === 'function' && fiber.flags & PERFORMED_WORK) {
    bench.renderedCards.push(fiber.memoizedProps.item.id)
  }
  // What React went past keeps its children.
  if (before && before.child === fiber.child) return
  for (let child = fiber.child; child; child = child.sibling) noteCards(child)
}

// React tells its developer tools of every change that it has drawn.
if (location.hash === '#renders') {
  window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
    supportsFiber: true,
    inject: () => 1,
    onCommitFiberRoot: (_renderer, root) => noteCards(root.current),
    onCommitFiberUnmount() {},
    onPostCommitFiberRoot() {},
  }
}

window.bench = bench
