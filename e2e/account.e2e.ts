import { Secret, TOTP } from 'otpauth/dist/otpauth.umd.js'
import type { Page } from 'playwright-core'

import { ANNOUNCEMENT, button, closeBrowser, follow } from '@/e2e/app'
import { addMember, addPost, enter, openAppAs, operator, signIn } from '@/e2e/members'

afterAll(closeBrowser)

const pathOf = (page: Page) => new URL(page.url()).pathname
const shows = (page: Page, path: RegExp) => page.waitForURL(({ pathname }) => path.test(pathname))

test('an announcement is shown once, and stays among the notifications', async () => {
  const { page, context } = await openAppAs(await signIn('haru'), 'about:blank')
  await context.unroute(ANNOUNCEMENT)
  await page.goto('/')
  const title = page.getByText('活動「夜間出動」開始投票')
  await title.waitFor()
  const isPutAway = page.waitForResponse('**/rpc/dismiss_announcement')
  await button(page, 'View').click()
  await shows(page, /^\/post\//)
  expect(await title.isVisible()).toBe(false)
  await isPutAway

  await page.goto('/notifications?tab=official')
  await page.getByText('團購現在可以看到變更紀錄').first().waitFor()
  await button(page, 'Close').click()
  await button(page, /活動「夜間出動」開始投票/).click()
  await shows(page, /^\/announcement\//)
  await page.getByText('天黑以後的模型們都到齊了', { exact: false }).waitFor()
})

test('an authenticator guards the next sign-in, until it is switched off', async () => {
  const { session } = await addMember('careful')
  const { page } = await openAppAs(session, '/profile/two-factor')
  await button(page, 'Turn on Two-step Verification').click()
  const secret = await button(page, /^Copy, /).getAttribute('aria-label')
  const authenticator = new TOTP({ secret: Secret.fromBase32(secret!.replace('Copy, ', '')) })
  const field = page.getByPlaceholder('123456')
  await field.fill(authenticator.generate())
  await button(page, 'Verify and turn on').click()
  await page.getByRole('alertdialog').getByRole('button').click()
  await page.getByText('Two-step Verification is on').waitFor()

  const other = await openAppAs((await enter('careful')).session)
  const challenge = other.page.getByPlaceholder('123456')
  await challenge.waitFor()
  expect(pathOf(other.page)).toBe('/mfa-challenge')
  await challenge.fill(authenticator.generate())
  await button(other.page, 'Verify').click()
  await other.page.getByRole('tab', { name: 'Collection' }).waitFor()

  await button(page, 'Turn off Two-step Verification').click()
  await field.fill('000000')
  await button(page, 'Turn off').click()
  await page.getByText("That code isn't correct. Please try again.").waitFor()
  await page.getByRole('alertdialog').getByRole('button').click()
  await field.fill(authenticator.generate())
  await button(page, 'Turn off').click()
  await button(page, 'Turn on Two-step Verification').waitFor()
})

test('deleting an account also deletes its pictures, even if the response is lost', async () => {
  const { client, session } = await addMember('leaving')
  const { id } = session.user
  const folder = () => operator().storage.from('post-images').list(id)
  const picture = new Blob(['a picture'], { type: 'image/jpeg' })
  const options = { contentType: 'image/jpeg' }
  const { error } = await client.storage
    .from('post-images')
    .upload(`${id}/shelf.jpg`, picture, options)
  expect(error).toBeNull()
  expect((await folder()).data).toHaveLength(1)

  const { page } = await openAppAs(session, '/profile/settings')
  await page.route(
    '**/rpc/delete_account',
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await follow(button(page, 'Delete my account'), button(page, 'Delete permanently'))
  await button(page, 'Delete permanently').click()
  // A guest sees the feed again.
  await shows(page, /^\/(sign-in)?$/)
  const { data } = await operator().from('profiles').select('id').eq('id', id).throwOnError()
  expect(data).toEqual([])
  expect((await folder()).data).toEqual([])
})

test('a kind of notification that was switched off no longer comes', async () => {
  const { session } = await addMember('quiet')
  const fan = await addMember('loud_fan')
  const { page } = await openAppAs(session, '/profile/settings')
  const follows = (options?: { checked: boolean }) =>
    page.getByRole('switch', { name: 'Follows, In-app notifications', ...options })
  await follow(button(page, /^Notification settings/), follows())
  const isStored = page.waitForResponse(/notification_preferences\?on_conflict/)
  await follows().click()
  await isStored
  await page.reload()
  await follows({ checked: false }).waitFor()

  const pair = { follower_id: fan.session.user.id, followee_id: session.user.id }
  await fan.client.from('follows').insert(pair).throwOnError()
  await addPost(fan.session.user.id, 'For @quiet')
  await page.goto('/notifications')
  await page.getByText('loud_fan mentioned you').waitFor()
  expect(await page.getByText('loud_fan followed you').count()).toBe(0)
})

test('a member whose trading is frozen appeals, and once more with new facts', async () => {
  const { session } = await addMember('frozen')
  const { id } = session.user
  await operator()
    .from('profiles')
    .update({ manual_frozen: true, manual_frozen_reason: 'Two complaints' })
    .eq('id', id)
    .throwOnError()
  const { page } = await openAppAs(session, '/market')
  const form = button(page, 'File an appeal')
  const appeal = async (text: string) => {
    await form.click()
    await page.getByLabel('Appeal details').fill(text)
    await button(page, 'Submit appeal').click()
    await button(page, 'OK').click()
    await page.getByText('Latest appeal: Under review').waitFor()
  }
  const decide = async (status: string, resolve_note: string) => {
    await operator()
      .from('appeals')
      .update({ status, resolve_note })
      .match({ user_id: id, status: 'pending' })
      .throwOnError()
    await page.reload()
  }
  await follow(button(page, /^Trading frozen.*Two complaints/), form)
  await appeal('The buyers were mistaken.')
  await decide('rejected', 'No proof')
  await page.getByText('Review note: No proof').waitFor()
  await page.getByText(/^This is your 2nd appeal/).waitFor()
  await appeal('Here is the receipt.')
  await decide('approved', 'Thank you')
  await page.getByText('No sanctions to appeal').waitFor()
})

test('the language stays, and all devices are signed out at once', async () => {
  const { session } = await addMember('traveller')
  const other = await enter('traveller')
  const { page } = await openAppAs(session, '/profile/settings')
  await page.getByRole('radio', { name: '日本語' }).click()
  await page.getByText('設定', { exact: true }).waitFor()
  await page.reload()
  await button(page, /^すべてのデバイスからログアウト/).click()
  await button(page, 'すべてログアウト').click()
  await shows(page, /^\/(sign-in)?$/)
  expect((await other.client.auth.refreshSession()).error).not.toBeNull()
})
