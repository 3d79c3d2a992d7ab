// Measures how fast the app feels on a slow phone, compared with a shell: the same libraries and
// requests around a list of plain cards.
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

import { closeBrowser, openApp } from '@/e2e/app'
import { signedInStorage, signIn } from '@/e2e/members'
import startApp, { addressOf, exportApp, serveBuild } from '@/e2e/setup/start'
import stopApp from '@/e2e/setup/stop'
import { settings } from '@/lib/core/settings'

import { measureChat } from './chat'
import { measureScreens } from './screens'
import { SLOWDOWN, slowPage } from './slowPhone'

const READERS = 5
const VISITS = 6
const LIKES = 5
const SCROLLS = 3

const MAX_RATIO_TO_SHELL = 1.2
const MAX_RATIO_TO_PLAIN_CARDS = 2.8

const SHELL = join(__dirname, 'bareShell')
const LIKE_BUTTON = '[aria-label="Like"]'

export async function run(): Promise<void> {
  console.log('Building the app and a shell …')
  await startApp()
  const appBuild = process.env.APP_BUILD!
  const backend = {
    EXPO_PUBLIC_SUPABASE_URL: process.env.BACKEND_URL!,
    EXPO_PUBLIC_SUPABASE_ANON_KEY: settings.supabaseAnonKey,
    EXPO_PUBLIC_LIBRARIES: '1',
  }
  const shellBuild = process.env.SHELL_BUILD ?? exportApp(SHELL, 'web', backend)
  const shellServer = await serveBuild(shellBuild)
  const shellUrl = addressOf(shellServer)

  console.log(`\nOn a processor slowed down ${SLOWDOWN} times:\n`)
  await measureStart(shellUrl)
  await measureLikes()
  await measureScrolling(shellUrl)

  console.log('\nFrom the tap to the content, and the requests that wait for one another:\n')
  await measureScreens((name, time, requests) => print(name, ms(time), String(requests)))

  console.log('\nChat:\n')
  await measureChat((name, time) => print(name, ms(time)))

  console.log('\nSizes:\n')
  print('Browser', megabytes(appBuild), `the shell ${megabytes(shellBuild)}`)
  const [android, shellAndroid] = ['.', SHELL].map((app) => exportApp(app, 'android', backend))
  print('Android', megabytes(android!), `the shell ${megabytes(shellAndroid!)}`)

  await closeBrowser()
  shellServer.close()
  await stopApp()
}

/** Opens an empty page on a slow phone on which a member is signed in. */
async function openPhone(url = process.env.APP_URL!) {
  return slowPage(
    await openApp('about:blank', { storageState: signedInStorage(await signIn('mika'), url) }),
  )
}

/**
 * Measures the first and the later visits separately: on a first visit, the browser still compiles
 * the script. The later ones count from the fourth visit on, when it uses compiled code, as the app
 * on a phone always does.
 */
async function measureStart(shellUrl: string): Promise<void> {
  const shell = { url: shellUrl, first: [] as number[], later: [] as number[] }
  const app = { url: process.env.APP_URL!, first: [] as number[], later: [] as number[] }
  for (let reader = 0; reader < READERS; reader++) {
    // Measured in turns, so that a short load on the machine affects both.
    for (const { url, first, later } of [shell, app]) {
      const phone = await openPhone(url)
      first.push(await phone.timeToSee(LIKE_BUTTON, url))
      for (let visit = 2; visit <= VISITS; visit++) {
        await phone.settled()
        const time = await phone.timeToSee(LIKE_BUTTON, url)
        if (visit > 3) later.push(time)
      }
      await phone.close()
    }
  }
  for (const [name, visits] of [
    ['First card, on the first visit', 'first'],
    ['First card, with the script compiled', 'later'],
  ] as const) {
    printTimes(name, median(app[visits]), median(shell[visits]), 'the shell', MAX_RATIO_TO_SHELL)
  }
}

async function measureLikes(): Promise<void> {
  const phone = await openPhone()
  await phone.timeToSee(LIKE_BUTTON, process.env.APP_URL!)
  await phone.settled()
  const likes = []
  for (let n = 0; n < LIKES; n++) likes.push(await phone.tapHeart(LIKE_BUTTON))
  const rendered = Math.max(...likes.map(({ cards }) => cards))
  print('From tap to changed heart', ms(median(likes.map(({ time }) => time))))
  print('Cards rendered by a like', String(rendered), '', rendered === 1)
  await phone.close()
}

/**
 * Measures the work of the main thread while the feed scrolls by. A browser also does layout and
 * painting on this thread, unlike a phone: so only the ratio to plain cards counts.
 */
async function measureScrolling(shellUrl: string): Promise<void> {
  const [feed, plain]: [number[], number[]] = [[], []]
  for (let turn = 0; turn < SCROLLS; turn++) {
    for (const [url, path, sight, work] of [
      [shellUrl, '/cards', LIKE_BUTTON, plain],
      [process.env.APP_URL!, '/', LIKE_BUTTON, feed],
    ] as const) {
      const phone = await openPhone(url)
      await phone.timeToSee(sight, url + path)
      await phone.settled()
      work.push(await phone.scrollOn())
      await phone.close()
    }
  }
  const name = 'Work for 1,000 points of scrolling'
  printTimes(name, median(feed), median(plain), 'plain cards', MAX_RATIO_TO_PLAIN_CARDS)
}

function printTimes(name: string, time: number, floor: number, of: string, most: number): void {
  const times = time / floor
  print(name, ms(time), `${times.toFixed(1)} times the ${ms(floor)} of ${of}`, times <= most)
}

function print(name: string, value: string, remark = '', isMet = true): void {
  console.log(
    `${name.padEnd(40)}${value.padStart(10)}  ${remark}${isMet ? '' : ' ✗ misses its goal'}`,
  )
}

const ms = (time: number) => `${time.toFixed(time < 100 ? 1 : 0)} ms`

const median = (values: number[]) => [...values].sort((a, b) => a - b)[values.length >> 1]!

/** Returns the size of a build's code, without its images and fonts. */
function megabytes(build: string): string {
  const files = readdirSync(join(build, '_expo'), { recursive: true, encoding: 'utf8' })
  const code = files.filter((file) => /\.(js|css|hbc)$/.test(file))
  const bytes = code.reduce((sum, file) => sum + statSync(join(build, '_expo', file)).size, 0)
  return `${(bytes / 1e6).toFixed(1)} MB`
}
