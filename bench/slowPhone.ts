import { join } from 'node:path'
import type { BrowserContext, Page } from 'playwright-core'

import { touch } from '@/e2e/touch'

export const SLOWDOWN = 4
const THUMB_X = 195
const FLICK_STEPS = 6
const RUN_ON_MS = 700

/** What `inPage.js` gives to a page. */
interface InPageBench {
  frames: number[]
  heartTimes: number[]
  renderedCards?: string[]
  list(): HTMLElement
  watchFrames(): void
  watchHeart(button: Element): void
}
declare const window: { bench: InPageBench }

/** A page of a browser whose processor is slowed down, ready to open an address. */
export async function slowPage({ page, context }: { page: Page; context: BrowserContext }) {
  await page.addInitScript({ path: join(__dirname, 'inPage.js') })
  const browser = await context.newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })

  /** Milliseconds from opening an address to the frame that shows what the selector finds. */
  async function timeToSee(selector: string, url: string): Promise<number> {
    await page.goto(url, { waitUntil: 'commit' })
    const seen = await page.waitForFunction(
      (wanted) => document.querySelector(wanted) && performance.now(),
      selector,
    )
    return (await seen.jsonValue()) as number
  }

  /** One flick of a thumb, and a moment in which the list runs on. */
  async function flick(from: number, to: number): Promise<void> {
    await touch(
      page,
      [
        [
          { x: THUMB_X, y: from },
          { x: THUMB_X, y: to },
        ],
      ],
      FLICK_STEPS,
    )
    await page.waitForTimeout(RUN_ON_MS)
  }

  /** Scrolls the list to one of its ends. */
  async function scrollTo(end: 'top' | 'bottom'): Promise<void> {
    const place = () => page.evaluate(() => window.bench.list().scrollTop)
    let before: number
    do {
      before = await place()
      await (end === 'top' ? flick(250, 700) : flick(700, 250))
    } while ((await place()) !== before)
  }

  /** The times of the frames that are drawn while the list moves, shortest first. */
  async function framesWhile(scroll: () => Promise<void>): Promise<number[]> {
    await page.evaluate(() => window.bench.watchFrames())
    await scroll()
    return page.evaluate(() => window.bench.frames.sort((a, b) => a - b))
  }

  /** Taps a heart: how long it takes to change, and how many cards render until all is written. */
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
    await page.waitForLoadState('networkidle')
    return page.evaluate(() => {
      const { heartTimes, renderedCards } = window.bench
      window.bench.renderedCards = undefined
      return { time: heartTimes[0]!, cards: new Set(renderedCards).size }
    })
  }

  return { page, timeToSee, scrollTo, framesWhile, tapHeart, close: () => context.close() }
}
