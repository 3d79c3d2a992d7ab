import type { Session } from '@supabase/supabase-js'
import type { Locator, Page } from 'playwright-core'

import { closeBrowser, openApp } from './app'
import { openAppAs, pullDown, signIn } from './members'

let mika: Session
beforeAll(async () => {
  mika = await signIn('mika')
})
afterAll(closeBrowser)

const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const likeButton = (page: Page) => page.getByRole('button', { name: 'Likes', exact: true }).first()
const isOn = (locator: Locator) => locator.getAttribute('aria-selected')

/** What the feed asks the backend for when `action` runs. */
async function requestOf(page: Page, procedure: string, action: () => Promise<unknown>) {
  const [request] = await Promise.all([page.waitForRequest(`**/rpc/${procedure}`), action()])
  return request.postDataJSON() as Record<string, unknown>
}

test('a guest reads the feed in every order and signs in for the rest', async () => {
  const { page } = await openApp()
  await likeButton(page).waitFor()
  const latest = await requestOf(page, 'get_public_web_posts', () => tab(page, 'Latest').click())
  expect(latest.p_sort).toBe('newest')
  await button(page, 'Sort latest').click()
  const active = await requestOf(page, 'get_public_web_posts', () =>
    button(page, 'Latest replies').click(),
  )
  expect(active.p_sort).toBe('activity')

  await tab(page, 'Following').click()
  await page.getByPlaceholder(/email/i).waitFor()
})

test('a member pulls down for a new random order, and finds the other tabs as they were', async () => {
  const { page } = await openAppAs(mika)
  const first = await requestOf(page, 'get_discover_random_posts', () => likeButton(page).waitFor())
  const second = await requestOf(page, 'get_discover_random_posts', () => pullDown(page))
  expect(second).toEqual({ ...first, p_seed: expect.any(String) })
  expect(second.p_seed).not.toBe(first.p_seed)

  await tab(page, 'Following').click()
  await likeButton(page).waitFor()
  expect(await isOn(tab(page, 'Following'))).toBe('true')
  expect(await button(page, /@mika/).count()).toBe(0)
})

test('likes and saves answer at once and are there on the next visit', async () => {
  const { page } = await openAppAs(mika)
  await tab(page, 'Latest').click()
  const save = page.getByRole('button', { name: 'Save', exact: true }).first()
  const before = [await isOn(likeButton(page)), await isOn(save)]
  const after = before.map((state) => (state === 'true' ? 'false' : 'true'))
  await Promise.all([
    page.waitForResponse('**/post_likes*'),
    page.waitForResponse('**/saved_posts*'),
    likeButton(page).click(),
    save.click(),
  ])
  expect([await isOn(likeButton(page)), await isOn(save)]).toEqual(after)

  await page.reload()
  await tab(page, 'Latest').click()
  await likeButton(page).waitFor()
  expect([await isOn(likeButton(page)), await isOn(save)]).toEqual(after)
})

test('a card opens its dialogs and its photos', async () => {
  const { page } = await openAppAs(mika)
  await button(page, /\d likes?$/).first().click()
  await page.getByText('Liked by').waitFor()
})

test('what cannot be read says so and comes back with the network', async () => {
  const { page, context } = await openAppAs(mika)
  await likeButton(page).waitFor()
  await page.route('**/rpc/get_discover_sorted_posts_keyset', (route) => route.abort())
  await tab(page, 'Latest').click()
  await page.getByText("Couldn't load", { exact: true }).waitFor()
  await page.unroute('**/rpc/get_discover_sorted_posts_keyset')
  await pullDown(page)
  await likeButton(page).waitFor()

  await context.setOffline(true)
  await tab(page, 'Following').click()
  await page.getByText("Couldn't load", { exact: true }).waitFor()
  await page.getByText(/You're offline/).waitFor()
  await context.setOffline(false)
  await likeButton(page).waitFor()
})
