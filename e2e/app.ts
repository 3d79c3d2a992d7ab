import {
  chromium,
  type Browser,
  type BrowserContext,
  type Locator,
  type Page,
} from 'playwright-core'

import { findBrowser } from '../dev/browser.mjs'

export const PHONE = { width: 390, height: 844 }
export const TABLET = { width: 1024, height: 768 }

/** The request for announcements, which `openApp` mocks. A test that needs it calls `unroute`. */
export const ANNOUNCEMENT = '**/rpc/get_active_announcement'

/** The request for new badges, which the app would celebrate. `openApp` mocks it as well. */
export const UNSEEN_BADGES = /user_badges\?.*seen=eq\.false/

const backendUrl = () => process.env.BACKEND_URL!

let browser: Promise<Browser> | undefined

/** Opens the app on a new phone. Without `storageState`, nobody is signed in. */
export async function openApp(
  path = '/',
  options: Parameters<Browser['newContext']>[0] = {},
): Promise<{ page: Page; context: BrowserContext }> {
  browser ??= chromium.launch({
    executablePath: findBrowser() || undefined,
    args: ['--disable-gpu', '--disable-background-networking'],
  })
  const context = await (
    await browser
  ).newContext({
    baseURL: process.env.APP_URL,
    viewport: PHONE,
    hasTouch: true,
    locale: 'en-US',
    timezoneId: 'Asia/Taipei',
    ...options,
  })
  // Otherwise, announcements and newly earned badges would open on top of what the test looks at.
  await context.route(UNSEEN_BADGES, (route) => route.fulfill({ json: [] }))
  await context.route(ANNOUNCEMENT, (route) => route.fulfill({ json: null }))
  // The first tap or text on a page waits for the app's start, too. With too few cores, that alone can
  // take a minute.
  context.setDefaultTimeout(120_000)
  const page = await context.newPage()
  await page.goto(path)
  return { page, context }
}

export async function closeBrowser() {
  await (await browser)?.close()
  browser = undefined
}

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })

export const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })

/** Covered screens stay in the DOM, so only visible matches count. */
export const text = (page: Page, words: string | RegExp) =>
  page.getByText(words).filter({ visible: true }).first()

/**
 * Waits until the open dialog has faded out. Only then does the focus return to the button that opened
 * it: on a busy machine, text or keys on their way to a field would get lost.
 */
export const dialogClosed = (page: Page) =>
  page.locator('[aria-modal=true]').waitFor({ state: 'detached' })

/** When the last screen opened. For `SLIP_MS`, the app may ignore a tap as part of a double tap. */
let openedAt = 0
const SLIP_MS = 500

/** Taps a link until the next screen is visible. */
export async function follow(link: Locator, next: Locator) {
  while (!(await next.isVisible())) {
    await link.page().waitForTimeout(Math.max(0, openedAt + SLIP_MS - Date.now()))
    await link.click({ timeout: 2000 }).catch(() => {})
    await next.waitFor({ timeout: 2000 }).catch(() => {})
  }
  openedAt = Date.now()
}

/** Puts the app into the background, and brings it back. */
export const leaveAndReturn = (page: Page) =>
  page.evaluate(() => {
    for (const state of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { configurable: true, value: state })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  })

/** Returns the code from the newest mail to an address. */
export async function mailedCode(email: string): Promise<string> {
  for (let tries = 0; tries < 50; tries++) {
    const reply = await fetch(`${backendUrl()}/mailbox/latest?email=${encodeURIComponent(email)}`)
    if (reply.ok) return ((await reply.json()) as { code: string }).code
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  throw new Error(`No mail reached ${email}.`)
}
