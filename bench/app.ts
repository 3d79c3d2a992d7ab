// How the app feels on a slow phone: its start, its feed and a like, beside an app that does nothing.
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

import { closeBrowser, openApp } from '@/e2e/app'
import { openAppAs, signIn } from '@/e2e/members'
import startApp, { addressOf, exportApp, serveBuild } from '@/e2e/setup/start'
import stopApp from '@/e2e/setup/stop'

import { SLOWDOWN, slowPage } from './slowPhone'

const READERS = 5
const VISITS = 6
const LIKES = 5

const MOST_TIMES_EMPTY = 1.5
const MOST_FRAME_MS = 50
const MOST_USUAL_FRAME_MS = 17

const EMPTY_APP = join(__dirname, 'emptyApp')
const LIKE_BUTTON = '[aria-label="Like"]'
const EMPTY_TEXT = '#root [dir]'

export async function run(): Promise<void> {
  console.log('Building the app and an empty one …')
  await startApp()
  const appBuild = process.env.APP_BUILD!
  const emptyBuild = process.env.EMPTY_APP_BUILD ?? exportApp(EMPTY_APP, 'web')
  const emptyServer = await serveBuild(emptyBuild)

  console.log(`\nOn a processor slowed down ${SLOWDOWN} times:\n`)
  await measureStart(addressOf(emptyServer))
  await measureFeed()
  await measurePlainCards(addressOf(emptyServer))

  console.log('\nSizes:\n')
  print('Browser', megabytes(appBuild), `the empty app ${megabytes(emptyBuild)}`)
  const [android, emptyAndroid] = ['.', EMPTY_APP].map((app) => exportApp(app, 'android'))
  print('Android', megabytes(android!), `the empty app ${megabytes(emptyAndroid!)}`)

  await closeBrowser()
  emptyServer.close()
  await stopApp()
}

async function openFeed() {
  return slowPage(await openAppAs(await signIn('mika'), 'about:blank'))
}

const openEmptyApp = async () => slowPage(await openApp('about:blank'))

/**
 * A first visit compiles the script. A phone gets it compiled, as a browser has it from the third
 * visit on.
 */
async function measureStart(emptyUrl: string): Promise<void> {
  const empty = {
    open: openEmptyApp,
    url: emptyUrl,
    sight: EMPTY_TEXT,
    first: [] as number[],
    later: [] as number[],
  }
  const app = {
    open: openFeed,
    url: process.env.APP_URL!,
    sight: LIKE_BUTTON,
    first: [] as number[],
    later: [] as number[],
  }
  for (let reader = 0; reader < READERS; reader++) {
    // They take turns, so that a busy moment of the machine meets both.
    for (const { open, url, sight, first, later } of [empty, app]) {
      const phone = await open()
      first.push(await phone.timeToSee(sight, url))
      for (let visit = 2; visit <= VISITS; visit++) {
        await phone.page.waitForLoadState('networkidle')
        const time = await phone.timeToSee(sight, url)
        if (visit > 3) later.push(time)
      }
      await phone.close()
    }
  }
  for (const [name, visits] of [
    ['First card, on the first visit', 'first'],
    ['First card, with the script compiled', 'later'],
  ] as const) {
    const [time, emptyTime] = [median(app[visits]), median(empty[visits])]
    const remark = `${(time / emptyTime).toFixed(1)} times the ${ms(emptyTime)} of an empty app`
    print(name, ms(time), remark, time <= MOST_TIMES_EMPTY * emptyTime)
  }
}

async function measureFeed(): Promise<void> {
  const phone = await openFeed()
  const { page } = phone
  const requests = { data: 0, pictures: 0, pages: 0 }
  let posts = 0
  page.on('request', (request) => {
    if (request.method() === 'OPTIONS' || !request.url().startsWith(process.env.BACKEND_URL!))
      return
    requests[request.url().includes('/storage/') ? 'pictures' : 'data']++
  })
  page.on('response', async (response) => {
    if (!response.url().endsWith('/get_feed_posts_by_ids')) return
    requests.pages++
    posts += ((await response.json()) as unknown[]).length
  })
  await phone.timeToSee(LIKE_BUTTON, process.env.APP_URL!)
  await page.waitForLoadState('networkidle')

  const likes = []
  for (let n = 0; n < LIKES; n++) likes.push(await phone.tapHeart(LIKE_BUTTON))
  const rendered = Math.max(...likes.map(({ cards }) => cards))
  print('From tap to changed heart', ms(median(likes.map(({ time }) => time))))
  print('Cards rendered by a like', String(rendered), '', rendered === 1)

  Object.assign(requests, { data: 0, pictures: 0, pages: 0 })
  const perPage = (count: number) => (count / requests.pages).toFixed(1)
  const frames = await phone.framesWhile(async () => {
    await phone.scrollTo('bottom')
    print('Requests per page', perPage(requests.data), `and ${perPage(requests.pictures)} pictures`)
    await phone.scrollTo('top')
  })
  printFrames(`Frames while ${2 * posts} cards scroll by`, frames)
  await phone.close()
}

/** What the framework alone needs in the browser for cards of a like size. */
async function measurePlainCards(emptyUrl: string): Promise<void> {
  const phone = await openEmptyApp()
  await phone.timeToSee(EMPTY_TEXT, `${emptyUrl}/cards`)
  printFrames(
    'The same in cards of plain elements',
    await phone.framesWhile(() => phone.scrollTo('bottom')),
  )
  await phone.close()
}

function printFrames(name: string, frames: number[]): void {
  const longest = frames.at(-1)!
  const usual = frames[Math.floor(frames.length * 0.95)]!
  const isSmooth = longest <= MOST_FRAME_MS && usual <= MOST_USUAL_FRAME_MS
  print(name, ms(usual), `95th percentile, ${ms(longest)} the longest`, isSmooth)
}

function print(name: string, value: string, remark = '', isMet = true): void {
  console.log(
    `${name.padEnd(40)}${value.padStart(10)}  ${remark}${isMet ? '' : ' ✗ misses its goal'}`,
  )
}

const ms = (time: number) => `${time.toFixed(time < 100 ? 1 : 0)} ms`

const median = (values: number[]) => [...values].sort((a, b) => a - b)[values.length >> 1]!

/** The code of a build, without its pictures and fonts. */
function megabytes(build: string): string {
  const files = readdirSync(join(build, '_expo'), { recursive: true, encoding: 'utf8' })
  const code = files.filter((file) => /\.(js|css|hbc)$/.test(file))
  const bytes = code.reduce((sum, file) => sum + statSync(join(build, '_expo', file)).size, 0)
  return `${(bytes / 1e6).toFixed(1)} MB`
}
