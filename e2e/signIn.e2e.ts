import { createClient } from '@supabase/supabase-js'
import { Secret, TOTP } from 'otpauth/dist/otpauth.umd.js'
import type { Page } from 'playwright-core'

import { TOS_VERSION } from '../lib/core/addresses'
import { settings } from '../lib/core/settings'
import { SECOND_FACTOR } from '../supabase/seed/people'
import { button, closeBrowser, openApp } from './app'
import { enterMailedCode, openAppAs, operator, signIn } from './members'

afterAll(closeBrowser)

const pathOf = (page: Page) => new URL(page.url()).pathname

async function waitForTabs(page: Page) {
  await page.getByRole('tab', { name: 'Collection' }).waitFor()
  expect(pathOf(page)).toBe('/')
}

test('a newcomer signs in by mailed code, sets up an account and gets in', async () => {
  const { page } = await openApp('/sign-in')
  await enterMailedCode(page, 'newcomer@example.com')

  await page.getByPlaceholder('figure_lover').fill('Mika')
  await page.getByText('That name is taken. Try another one').waitFor()
  await page.getByPlaceholder('figure_lover').fill('Tiny_Room')
  await page.getByText('This name is available ✓').waitFor()
  await button(page, 'Nendoroid').click()
  await page.getByLabel('Year of birth').fill('1998')
  const finish = button(page, "Done, let's explore!")
  expect(await finish.isDisabled()).toBe(true)
  await page.getByRole('checkbox', { name: /^Agree to the terms/ }).click()
  await finish.click()
  await waitForTabs(page)

  // The account is complete: its setup isn't asked for again.
  await page.goto('/notifications')
  await page.waitForLoadState('networkidle')
  expect(pathOf(page)).toBe('/notifications')
})

test('no page opens before the second factor', async () => {
  const { page } = await openApp('/sign-in')
  await enterMailedCode(page, `${SECOND_FACTOR.name}@tandrelix.example`)
  await button(page, 'Verify').waitFor()

  // Not even a public page.
  await page.goto('/discover')
  const field = page.getByPlaceholder('123456')
  await field.waitFor()
  expect(pathOf(page)).toBe('/mfa-challenge')

  const authenticator = new TOTP({ secret: Secret.fromBase32(SECOND_FACTOR.secret) })
  await field.fill(authenticator.generate({ timestamp: Date.now() - 86_400_000 }))
  await button(page, 'Verify').click()
  await page.getByRole('alertdialog', { name: "Couldn't verify" }).getByRole('button').click()
  await field.fill(authenticator.generate())
  await button(page, 'Verify').click()
  await waitForTabs(page)
})

test('changed terms ask for consent again, and a permission can be withdrawn there', async () => {
  const session = await signIn('ahao')
  const ownProfile = () =>
    operator().from('profiles').select('tos_version').eq('id', session.user.id)
  const current = await ownProfile().single().throwOnError()
  await operator()
    .from('profiles')
    .update({ tos_version: '2020-01-01' })
    .eq('id', session.user.id)
    .throwOnError()

  await createClient(process.env.BACKEND_URL!, settings.supabaseAnonKey, {
    accessToken: async () => session.access_token,
  })
    .rpc('set_social_promotion_consent', {
      p_version: TOS_VERSION,
      p_enabled: true,
      p_adult_confirmed: true,
    })
    .throwOnError()

  const { page } = await openAppAs(session, '/notifications')
  await page.getByText('Terms of Service updated').waitFor()
  const withdraw = button(page, 'Withdraw promotion permission')
  await withdraw.click()
  await withdraw.waitFor({ state: 'detached' })
  const accept = button(page, 'Agree and continue')
  expect(await accept.isDisabled()).toBe(true)
  await page.getByRole('checkbox', { name: /^Agree to the terms/ }).click()
  await accept.click()
  await waitForTabs(page)
  expect((await ownProfile().single().throwOnError()).data).toEqual(current.data)
})

test('signing in with Google works, and closing its page cancels it without an error', async () => {
  const { page, context } = await openApp('/sign-in')
  const google = button(page, 'Sign in with Google')
  const [closed] = await Promise.all([context.waitForEvent('page'), google.click()])
  await closed.close()
  await google.click({ trial: true })
  expect(await page.getByRole('alertdialog').count()).toBe(0)

  const [provider] = await Promise.all([context.waitForEvent('page'), google.click()])
  await provider.getByPlaceholder('another@example.com').fill('outside@example.com')
  await provider.getByRole('button', { name: 'Continue with this address' }).click()
  await page.getByText('Set up the essentials').waitFor()
})

test('a link to a private page opens it after the sign-in', async () => {
  const { page } = await openApp('/notifications')
  await enterMailedCode(page, 'haru@tandrelix.example')
  await page.waitForURL((url) => url.pathname === '/notifications')
})
