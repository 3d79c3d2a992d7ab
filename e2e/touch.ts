import type { Page } from 'playwright-core'

export type Point = { x: number; y: number }

/** Moves fingers over the screen at once, each from its first point, after a rest, to its last. */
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
    // Not after the move: fingers that rest before they leave don't throw a list.
    await page.waitForTimeout(16)
    await send('touchMove', step / steps)
  }
  await send('touchEnd')
  await screen.detach()
}
