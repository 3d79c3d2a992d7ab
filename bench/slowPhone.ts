import { join } from 'node:path'
import type { BrowserContext, Locator, Page } from 'playwright-core'

import { touch } from '@/e2e/touch'

export const SLOWDOWN = 4
const THUMB_X = 195
const FLICKS = 12
const FLICK_STEPS = 6
const REST_MS = 250
const QUIET_MS = 500

/** What `inPage.js` defines in the page. */
interface InPageBench {
  tappedAt?: number
  heartTimes: number[]
  renderedCards?: string[]
  list(): HTMLElement
  watchHeart(button: Element): void
}
declare const window: { bench: InPageBench }

/** Slows down the processor of a page, and returns functions that measure it. */
export async function slowPage({ page, context }: { page: Page; context: BrowserContext }) {
  await page.addInitScript({ path: join(__dirname, 'inPage.js') })
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  // Counts CPU time only: in the time that passes, other programs work as well.
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' })

  let [waiting, changedAt] = [0, 0]
  const note = (change: number) => () => {
    waiting += change
    changedAt = Date.now()
  }
  page.on('request', note(1)).on('requestfinished', note(-1)).on('requestfailed', note(-1))

  /**
   * Waits until the page has had no open request for a while. Playwright's "networkidle" is no
   * help: a slow start can reach it while it only computes.
   */
  async function settled(): Promise<void> {
    while (waiting > 0 || Date.now() < changedAt + QUIET_MS) await page.waitForTimeout(50)
  }

  /** Returns the milliseconds from opening a URL until the selector finds an element. */
  async function timeToSee(selector: string, url: string): Promise<number> {
    await page.goto(url, { waitUntil: 'commit' })
    const seen = await page.waitForFunction(
      (wanted) => document.querySelector(wanted) && performance.now(),
      selector,
    )
    return (await seen.jsonValue()) as number
  }

  /** Returns the milliseconds from a tap on the button until the content is visible. */
  async function timeFromTap(button: Locator, content: Locator): Promise<number> {
    await button.click()
    await content.waitFor()
    return page.evaluate(() => performance.now() - window.bench.tappedAt!)
  }

  const place = () => page.evaluate(() => window.bench.list().scrollTop)
  async function waitForScrollEnd(): Promise<void> {
    let last
    do {
      last = await place()
      await page.waitForTimeout(REST_MS)
    } while ((await place()) !== last)
  }
  const workDone = async () => {
    const { metrics } = await browser.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  }

  /**
   * Flicks through the list, and returns the main thread's work in milliseconds per 1,000 points.
   * Waits for the list to rest after each flick: otherwise they add up to a speed that skips most
   * cards.
   */
  async function scrollOn(): Promise<number> {
    const [startPlace, startWork] = [await place(), await workDone()]
    for (let flick = 0; flick < FLICKS; flick++) {
      const [from, to] = [700, 250].map((y) => ({ x: THUMB_X, y }))
      await touch(page, [[from!, to!]], FLICK_STEPS)
      await waitForScrollEnd()
    }
    return ((await workDone()) - startWork) / (((await place()) - startPlace) / 1000)
  }

  /** Taps a heart. Returns how long it took to change, and how many cards it made render. */
  async function tapHeart(button: string): Promise<{ time: number; cards: number }> {
    const heart = page.locator(button).first()
    await heart.evaluate((element) => {
      window.bench.heartTimes = []
      window.bench.renderedCards = []
      window.bench.watchHeart(element)
    })
    const written = page.waitForResponse((reply) => reply.url().includes('/post_likes'))
    await heart.click()
    await written
    await settled()
    return page.evaluate(() => {
      const { heartTimes, renderedCards } = window.bench
      window.bench.renderedCards = undefined
      return { time: heartTimes[0]!, cards: new Set(renderedCards).size }
    })
  }

  return { page, settled, timeToSee, timeFromTap, scrollOn, tapHeart, close: () => context.close() }
}
