import type { Page } from 'playwright-core'

export type Point = { x: number; y: number }

/** Moves several fingers at once, each from one point to another, after an optional rest. */
export async function touch(
  page: Page,
  fingers: [from: Point, to: Point][],
  steps = 10,
  restMs = 0,
) {
  const screen = await page.context().newCDPSession(page)
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', way = 0) =>
    screen.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        type === 'touchEnd'
          ? []
          : fingers.map(([from, to], id) => ({
              id,
              x: from.x + (to.x - from.x) * way,
              y: from.y + (to.y - from.y) * way,
            })),
    })
  await send('touchStart')
  if (restMs) await page.waitForTimeout(restMs)
  for (let step = 1; step <= steps; step++) {
    // Waits before the move, not after it: a finger that rests before it lifts flings nothing.
    await page.waitForTimeout(16)
    await send('touchMove', step / steps)
  }
  await send('touchEnd')
  await screen.detach()
}
