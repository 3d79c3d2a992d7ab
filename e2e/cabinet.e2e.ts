import type { Session } from '@supabase/supabase-js'
import type { Page } from 'playwright-core'

import { closeBrowser } from './app'
import { openAppAs, signIn } from './members'

let member: Session
beforeAll(async () => {
  member = await signIn('yuna')
})
afterAll(closeBrowser)

/** Opens the designer on a new device. Its clock can be moved forward, to trigger the next sync. */
async function openDesigner() {
  const { page } = await openAppAs(member, '/cabinet-lab')
  await page.getByRole('button', { name: 'Got it' }).click()
  await page.clock.install()
  const designer = page.frameLocator('iframe')
  return {
    page,
    room: (things: string) => designer.getByRole('img', { name: things, exact: true }),
    add: async (tab: string, thing: string) => {
      await designer.getByRole('tab', { name: tab }).click()
      await designer.getByRole('button', { name: thing, exact: true }).click()
    },
  }
}

const sync = (page: Page, state: string) => page.getByRole('button', { name: state }).waitFor()

/** Waits until the app is about to sync, then moves the clock past its delay. */
async function skipSyncDelay(page: Page, state: string) {
  await sync(page, 'Waiting to sync')
  await page.clock.fastForward(16_000)
  await sync(page, state)
}

test('a room syncs to another device, and the member decides after conflicting edits', async () => {
  const phone = await openDesigner()
  await phone.room('空房間').waitFor()
  await sync(phone.page, 'Saved on this device')
  await phone.add('櫃體', '單格方櫃')
  await skipSyncDelay(phone.page, 'Layout synced')

  const tablet = await openDesigner()
  await tablet.room('單格方櫃').waitFor()
  await sync(tablet.page, 'Layout synced')
  await tablet.add('家具', '書桌')
  await skipSyncDelay(tablet.page, 'Layout synced')

  await phone.add('家具', '單人沙發')
  await skipSyncDelay(phone.page, 'Another device changed the layout')
  await phone.page.getByRole('button', { name: 'Use cloud layout' }).click()
  await phone.room('單格方櫃、書桌').waitFor()
  await phone.page.getByRole('button', { name: 'Restore this device’s copy' }).click()
  await phone.room('單格方櫃、單人沙發').waitFor()
  await skipSyncDelay(phone.page, 'Layout synced')

  // Restoring the recovery copy before choosing a version must not lose this device's room.
  await tablet.add('家具', '單人沙發')
  await skipSyncDelay(tablet.page, 'Another device changed the layout')
  await tablet.page.getByRole('button', { name: 'Keep this device’s layout' }).click()
  await skipSyncDelay(tablet.page, 'Layout synced')
  await phone.add('家具', '書桌')
  await skipSyncDelay(phone.page, 'Another device changed the layout')
  await phone.page.getByRole('button', { name: 'Restore this device’s copy' }).click()
  await phone.room('單格方櫃、書桌').waitFor()
  await phone.page.getByRole('button', { name: 'Keep this device’s layout' }).click()
  await skipSyncDelay(phone.page, 'Layout synced')
  await phone.page.getByRole('button', { name: 'Restore this device’s copy' }).click()
  await phone.room('單格方櫃、單人沙發、書桌').waitFor()
})
