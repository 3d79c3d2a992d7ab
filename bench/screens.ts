// Measures the main screens: the time from the tap that opens a screen to its content.
import type { Locator, Page, Request } from 'playwright-core'

import { openAppAs, signIn } from '@/e2e/members'

import { slowPage } from './slowPhone'

const READER = 'mika'
const VISITS = 3
/** How much later each response arrives over a mobile network. */
const RESPONSE_DELAY_MS = 150
const LIKE = 'Like'

interface Screen {
  /** The path of the screen to start from; by default, the home screen. */
  from?: string
  tap: (page: Page) => Locator
  /** What has to be visible for the screen to count as open. */
  content: (page: Page) => Locator
}

const button = (name: string | RegExp) => (page: Page) =>
  page.getByRole('button', { name, exact: true }).first()
const tab = (name: string) => (page: Page) => page.getByRole('tab', { name, exact: true })
const text = (words: string | RegExp) => (page: Page) =>
  page.getByText(words).filter({ visible: true }).first()

const picture = (page: Page) =>
  page.locator('[role=button] img[src*="/post-images/"]').filter({ visible: true }).first()

/** Add new screens here, one line each. */
const SCREENS: Record<string, Screen> = {
  'Home, latest': { tap: tab('Latest'), content: button(LIKE) },
  'Home, following': { tap: tab('Following'), content: button(LIKE) },
  Search: { tap: tab('Search'), content: picture },
  'Search, catalog': { from: '/discover', tap: tab('Catalog'), content: text('ISV Halberd') },
  Contests: { from: '/discover', tap: tab('Contests'), content: text('More active contests') },
  Marketplace: { from: '/market', tap: button(/Browse Marketplace/), content: text(/NT\$/) },
  Collection: { tap: tab('Collection'), content: text('Total items') },
  'Own profile': { tap: tab('Me'), content: text('Followers') },
  Messages: { tap: button(/^Messages/), content: button(/^はる /) },
  'A post': { tap: button('Comment'), content: (page) => page.getByLabel(/^Add a comment/) },
  Notifications: { tap: button(/^Notifications/), content: text(/commented/) },
}

/** Prints the time from tap to content, and how many requests had to wait for one another. */
export async function measureScreens(
  print: (name: string, time: number, requests: number) => void,
): Promise<void> {
  const session = await signIn(READER)
  for (const [name, { from = '/', tap, content }] of Object.entries(SCREENS)) {
    const visits = []
    for (let visit = 0; visit < VISITS; visit++) {
      const { page, settled, timeFromTap, close } = await slowPage(
        await openAppAs(session, 'about:blank'),
      )
      const spans = await delayResponses(page)
      await page.goto(from)
      await tap(page).waitFor()
      await settled()
      const tappedAt = Date.now()
      const time = await timeFromTap(tap(page), content(page))
      const seenAt = Date.now()
      const waitedFor = spans.filter(({ start, end }) => start >= tappedAt && end <= seenAt)
      visits.push({ time, requests: longestChain(waitedFor) })
      await close()
    }
    const { time, requests } = visits.sort((a, b) => a.time - b.time)[VISITS >> 1]!
    print(name, time, requests)
  }
}

interface Span {
  start: number
  end: number
}

/** Delays the backend's responses. Returns a list that grows with each finished data request. */
async function delayResponses(page: Page): Promise<readonly Span[]> {
  const starts = new Map<Request, number>()
  const spans: Span[] = []
  await page.route(`${process.env.BACKEND_URL}/**`, async (route) => {
    starts.set(route.request(), Date.now())
    await new Promise((passed) => setTimeout(passed, RESPONSE_DELAY_MS))
    await route.fallback().catch(() => {})
  })
  page.on('requestfinished', (request) => {
    const start = starts.get(request)
    if (start && !request.url().includes('/storage/')) spans.push({ start, end: Date.now() })
  })
  return spans
}

/** Returns the length of the longest chain of requests that had to wait for one another. */
function longestChain(spans: readonly Span[]): number {
  const lengths: number[] = []
  const inOrder = [...spans].sort((a, b) => a.start - b.start)
  inOrder.forEach(({ start }, index) => {
    const before = inOrder.slice(0, index).map((span, at) => (span.end <= start ? lengths[at]! : 0))
    lengths.push(1 + Math.max(0, ...before))
  })
  return Math.max(0, ...lengths)
}
