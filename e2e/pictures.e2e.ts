import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Session } from '@supabase/supabase-js'
import type { Page } from 'playwright-core'

import { closeBrowser } from './app'
import { openAppAs, signIn } from './members'

const PAGE = '/preview/pictures'
/** The longest time between two frames. Above this, a tap or a scroll feels stuck. */
const LONGEST_HALT_MS = 250

// On a busy machine, a single frame sometimes takes longer than that.
jest.retryTimes(2)

let member: Session
let library: string

beforeAll(async () => {
  library = mkdtempSync(join(tmpdir(), 'photos-'))
  member = await signIn('nori')
})
afterAll(async () => {
  rmSync(library, { recursive: true })
  await closeBrowser()
})

/** Opens the page on a phone on which the member is signed in. */
async function openPictures(locale: string): Promise<Page> {
  const { page } = await openAppAs(member, PAGE, { locale })
  return page
}

/** A noisy photo, so that its JPEG is as large as one of a camera. */
async function takePhoto(page: Page, width: number, height: number): Promise<Buffer> {
  const base64 = await page.evaluate(
    async ([width, height]) => {
      const canvas = new OffscreenCanvas(width!, height!)
      const context = canvas.getContext('2d')!
      for (let spot = 0; spot < 3000; spot++) {
        context.fillStyle = `hsl(${(spot * 47) % 360}, 70%, 55%)`
        context.fillRect((spot * 997) % width!, (spot * 661) % height!, width! / 20, height! / 20)
      }
      const file = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 })
      const reader = new FileReader()
      reader.readAsDataURL(file)
      await new Promise((resolve) => (reader.onload = resolve))
      return String(reader.result).split(',')[1]!
    },
    [width, height],
  )
  return Buffer.from(base64, 'base64')
}

function keepPhoto(name: string, content: Buffer): string {
  const path = join(library, name)
  writeFileSync(path, content)
  return path
}

async function pick(page: Page, path: string) {
  const dialog = page.waitForEvent('filechooser')
  await page.getByTestId('pick').click()
  await (await dialog).setFiles(path)
}

test('a 12-megapixel photo goes from the library through the crop into storage', async () => {
  const page = await openPictures('en-US')
  await page.getByTestId('pick').waitFor()
  const photo = keepPhoto('large.jpg', await takePhoto(page, 4000, 3000))
  await pick(page, photo)
  await page.getByRole('radio', { name: '1:1', exact: true }).click()
  const slider = (await page.getByRole('slider').boundingBox())!
  await page.mouse.click(slider.x + slider.width / 5, slider.y + slider.height / 2)
  await page.getByRole('button', { name: 'Crop', exact: true }).click()

  await pick(page, photo)
  await page.getByText('Skipped 1 duplicate photo').waitFor()

  await page.evaluate(() => {
    let last = performance.now()
    const watch = () => {
      const now = performance.now()
      const { dataset } = document.documentElement
      dataset.halt = String(Math.max(Number(dataset.halt ?? 0), now - last))
      last = now
      requestAnimationFrame(watch)
    }
    watch()
  })
  await page.getByRole('button', { name: 'Upload' }).click()

  const stored = page.getByTestId('stored').locator('img')
  await stored.nth(1).waitFor()
  await page.waitForFunction(() =>
    [...document.querySelectorAll<HTMLImageElement>('[data-testid=stored] img')].every(
      (image) => image.complete && image.naturalWidth > 0,
    ),
  )
  const sizes = await stored.evaluateAll((images) =>
    images.map((image) => {
      const { naturalWidth, naturalHeight } = image as HTMLImageElement
      return [naturalWidth, naturalHeight]
    }),
  )
  expect(sizes).toEqual([
    [1280, 960],
    [512, 384],
  ])
  const halt = await page.evaluate(() => Number(document.documentElement.dataset.halt))
  expect(halt).toBeGreaterThan(0)
  expect(halt).toBeLessThan(LONGEST_HALT_MS)
})

const SENTENCES = [
  ['a dropped connection', 'ja-JP', 'ネットワーク'],
  ['a refused upload', 'en-US', "You don't have permission"],
  ['a broken file', 'zh-TW', '圖片處理失敗'],
] as const

test.each(SENTENCES)('%s is reported in the language of %s', async (failure, locale, sentence) => {
  const page = await openPictures(locale)
  await page.getByTestId('pick').waitFor()
  const isBroken = failure === 'a broken file'
  const content = isBroken ? Buffer.from('no picture') : await takePhoto(page, 400, 400)
  await pick(page, keepPhoto(`${locale}.jpg`, content))
  await page.getByTestId('crop-frame').waitFor()
  await page.getByRole('button').last().click()

  await page.route('**/storage/v1/object/**', (route) => {
    if (failure === 'a dropped connection') return route.abort()
    // Uploads into the folder of another member, which the backend itself refuses.
    const url = route.request().url().replace(member.user.id, crypto.randomUUID())
    return route.continue({ url })
  })
  await page.getByRole('button', { name: 'Upload' }).click()
  expect(await page.getByRole('alert').textContent()).toContain(sentence)
})
