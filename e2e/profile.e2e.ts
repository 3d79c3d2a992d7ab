import type { Page } from 'playwright-core'

import { idOfMember } from '../supabase/seed/members'
import { closeBrowser, follow } from './app'
import { openAppAs, operator, scrollTo, signIn } from './members'

afterAll(closeBrowser)

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()

test('members edit their profile: name, links, badges, pinned posts and a shelf', async () => {
  const { page } = await openAppAs(await signIn('kit'), '/profile')

  await button(page, 'Edit profile').click()
  await page.getByLabel(/^Display name/).fill('Kit of the top shelf')
  const link = page.getByLabel('X', { exact: true })
  await link.fill('https://x.com/home')
  await see(page, "That account name isn't in a valid format")
  await link.fill('https://x.com/kit_shelf?s=20')
  await button(page, 'Save').click()
  await see(page, 'Kit of the top shelf')
  await page.getByRole('link', { name: 'Open X: kit_shelf' }).waitFor()

  const badge = button(page, /^Photo Creator, Earned/)
  await follow(button(page, /^Badges/), badge)
  await badge.click()
  await button(page, /^Photo Creator, Earned, ★ Pinned/).waitFor()
  await page.goBack()

  await button(page, 'Pin & reorder').click()
  const unpin = button(page, /^Unpin from profile, /)
  await unpin.first().waitFor()
  const pinned = await unpin.count()
  await button(page, /^Pin to profile, /)
    .first()
    .click()
  await unpin.nth(pinned).waitFor()
  await button(page, 'Done').click()
  await scrollTo(page, page.getByLabel('Pinned', { exact: true }))

  await page.getByRole('tab', { name: 'Shelves' }).click()
  await button(page, 'New shelf').click()
  await page.getByLabel('New shelf').last().fill('Window sill')
  await button(page, 'Save').click()
  const add = button(page, 'Add, Window sill')
  await scrollTo(page, add)
  await add.click()
  await page.getByRole('checkbox').first().click()
  await button(page, 'Done').click()
  // The post is already on another shelf, so it appears twice.
  await button(page, /^He said "cover me"/)
    .nth(1)
    .waitFor()
})

test('a follow shows on the profile and in its list, and a block can be taken back', async () => {
  const pair = { follower_id: idOfMember('dora'), followee_id: idOfMember('kit') }
  await operator().from('follows').delete().match(pair).throwOnError()
  const { page } = await openAppAs(await signIn('dora'), `/user/${pair.followee_id}`)
  await button(page, '+ Follow').click()
  await button(page, 'Following ✓').waitFor()
  await button(page, /^Followers, /).click()
  await button(page, /@dora/).waitFor()
  await page.goBack()

  const menu = button(page, 'This collector')
  await menu.click()
  await button(page, 'Block this collector').click()
  await button(page, 'Block').last().click()
  await see(page, 'Blocked')
  await button(page, 'OK').click()
  await menu.click()
  await button(page, 'Unblock').click()
  await see(page, 'Unblocked')
})
