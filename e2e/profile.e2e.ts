/*
 * Drives the app in a browser and checks what members and guests see around a profile: its
 * editing, shelves, badges, follows, bells, blocks, ranking and starter tasks. A test signs in as
 * a seeded member or adds members of its own, prepares rows through a database client where the
 * screen is not the point, and then works by role, label and text. Expectations are largely waits,
 * so a locator that doesn't reach its state in time fails the test. Steps build on each other
 * within a test. Changes to seeded members, such as kit's new name, stay in the backend for later
 * tests.
 */
import { join } from 'node:path'

import type { Page } from 'playwright-core'

import { idOfMember } from '../supabase/seed/members'
import { closeBrowser, follow, openApp } from './app'
import { addMember, addPost, openAppAs, operator, scrollTo, signIn, sql } from './members'

afterAll(closeBrowser)

/**
 * A string matches anywhere in the accessible name and ignores case: 'Delete' also finds 'Rename,
 * Delete, Desk'. For this reason, calls below take `.last()` or an anchored pattern where a longer
 * name is on the screen too.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
/**
 * Takes the first match, because waiting on a locator with several matches throws.
 */
const see = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()

test('members edit their profile: name, links, badges, pinned posts and a shelf', async () => {
  const { page } = await openAppAs(await signIn('kit'), '/profile')

  await button(page, 'Edit profile').click()
  await page.getByLabel(/^Display name/).fill('Kit of the top shelf')
  // Without `exact`, this would match each label that contains the letter x.
  const link = page.getByLabel('X', { exact: true })
  await link.fill('https://x.com/home')
  await see(page, "That account name isn't in a valid format")
  // The field takes a whole address and keeps the account name: the link is later called
  // 'kit_shelf', without the query.
  await link.fill('https://x.com/kit_shelf?s=20')
  await button(page, 'Save').click()
  await see(page, 'Kit of the top shelf')
  await page.getByRole('link', { name: 'Open X: kit_shelf' }).waitFor()

  const badge = button(page, /^Photo Creator, Bronze tier · Earned/)
  await follow(button(page, /^Badges/), badge)
  await badge.click()
  // Pinning extends the badge's name after 'Earned', so the wait ends only when the pin shows.
  await button(page, /^Photo Creator, Bronze tier · Earned, ★ Pinned/).waitFor()
  await page.goBack()

  await button(page, 'Pin & reorder').click()
  const unpin = button(page, /^Unpin from profile, /)
  await unpin.first().waitFor()
  // `count()` doesn't wait, so the list has to be there first, with at least one pinned entry. As
  // `nth` starts at zero, `nth(pinned)` is the button that the new pin adds: with 2 pinned, it
  // waits for the third.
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
  const post = button(page, /^He said "cover me"/)
  await post.nth(1).waitFor()

  await button(page, 'Rename, Delete, Window sill').click()
  await button(page, 'Rename').last().click()
  await page.getByLabel('Rename shelf').last().fill('Desk')
  await button(page, 'Save').click()
  await see(page, 'Desk')
  // Holds the button down for 800 ms, which makes this a long press. A short click would not bring
  // up 'Remove'.
  await post.last().click({ delay: 800 })
  await button(page, 'Remove').last().click()
  // One copy has to remain, on the other shelf, so the wait is for the second copy to go.
  await post.nth(1).waitFor({ state: 'detached' })
  await button(page, 'Rename, Delete, Desk').click()
  await button(page, 'Delete this shelf').click()
  await button(page, 'Delete').last().click()
  await add.waitFor({ state: 'detached' })
})

test('a follow shows on the profile and in its list, and a block can be taken back', async () => {
  const pair = { follower_id: idOfMember('dora'), followee_id: idOfMember('kit') }
  // Clears a follow that may already exist, since the test starts from '+ Follow'. Deleting no
  // rows is not an error, while `throwOnError` makes a failed request fail the test instead of
  // being returned unnoticed.
  await operator().from('follows').delete().match(pair).throwOnError()
  const { page } = await openAppAs(await signIn('dora'), `/user/${pair.followee_id}`)
  await button(page, '+ Follow').click()
  await button(page, 'Following ✓').waitFor()
  await button(page, /^Followers, /).click()
  await button(page, /@dora/).waitFor()
  await page.goBack()

  // A locator is looked up again at each use, so the same one opens the menu before the block and
  // after it, when it offers 'Unblock'.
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

test('guests see a profile as its owner arranged it', async () => {
  const { session } = await addMember('arranger')
  await addPost(session.user.id, 'On the shelf by the window')
  const { page } = await openAppAs(session, '/profile')
  await button(page, 'Edit profile').click()
  // Starts listening before the click, because an event that fires earlier would be missed.
  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Change avatar').last().click()
  const library = await chooser
  await button(page, 'Processing photos…').waitFor()
  await library.setFiles(join(__dirname, '../supabase/seed/photos/bike-black-shore-1.jpg'))
  await button(page, /^Crop$/).click()
  await see(page, /^New avatar selected/)
  await page.getByLabel(/^Bio/).fill('Mostly robots')
  await page.getByRole('radio', { name: 'Tainan City' }).click()
  await page.getByLabel('X', { exact: true }).fill('arranger_x')
  await button(page, 'Chogokin Fan').click()
  await button(page, 'Save').click()
  await see(page, 'Mostly robots')
  // Only members see titles.
  await see(page, 'Chogokin Fan')
  // Recognizes the request by its exact body, and is set up before the click that sends it. The
  // guest must not load the profile until the answer is there, or the old layout could still show.
  const isStored = page.waitForResponse(
    (response) => response.request().postData() === '{"post_layout":"list"}',
  )
  await button(page, 'Posts, 2/3').click()
  await isStored

  const guest = await openApp(`/user/${session.user.id}`)
  // Answers for the linked site, so the test needs no network. The route belongs to the context,
  // since one on the page would not cover the popup.
  await guest.context.route('https://x.com/**', (route) => route.fulfill({ body: '' }))
  const avatar = guest.page.locator('img[src*="/avatars/"]')
  // `decode()` rejects if the picture can't be loaded, which a check for the element alone would
  // not reveal.
  await avatar.evaluate((picture: HTMLImageElement) => picture.decode())
  await see(guest.page, 'Mostly robots')
  await see(guest.page, /^Tainan City/)
  // The grid would show no caption.
  await see(guest.page, 'On the shelf by the window')
  // A label that needs a second line would make the button higher.
  await guest.page.setViewportSize({ width: 320, height: 640 })
  expect(await button(guest.page, 'Message').last().boundingBox()).toMatchObject({ height: 44 })
  const opened = guest.page.waitForEvent('popup')
  await guest.page.getByRole('link', { name: 'Open X: arranger_x' }).click()
  await (await opened).waitForURL('https://x.com/arranger_x')
})

test('bells bring news of posts, until they are switched off', async () => {
  const { client, session } = await addMember('listener')
  const [author, stranger] = [await addMember('bell_author'), await addMember('bell_stranger')]
  const pair = { follower_id: session.user.id, followee_id: author.session.user.id }
  await client.from('follows').insert(pair).throwOnError()
  const { page } = await openAppAs(session, '/profile')
  const bell = button(page, 'Subscribed people (bell)')
  await follow(button(page, 'Following, 1'), button(page, /@bell_author/))
  await follow(button(page, /@bell_author/), bell)
  await bell.click()
  // Two steps back, for the member's profile and the list it was opened from.
  await page.goBack()
  await page.goBack()
  await button(page, 'My subscriptions').click()
  const unsubscribe = button(page, 'Unsubscribe, bell_author')
  await unsubscribe.waitFor()
  await button(page, 'Choose categories').click()
  // Call this before the click, and await the result after it. The method tells switching on
  // (POST) from switching off (DELETE).
  const isStored = (method: string) =>
    page.waitForResponse(
      (response) => /subscriptions/.test(response.url()) && response.request().method() === method,
    )
  const isOn = isStored('POST')
  await button(page, 'SHM').click()
  // The posts below bring news only to subscriptions that are already stored.
  await isOn

  await addPost(author.session.user.id, 'A member')
  // The listener doesn't follow this author, so the news can come from the category alone.
  await addPost(stranger.session.user.id, 'A category', ['shm'])
  await page.goto('/notifications')
  await see(page, 'bell_author made a new post')
  await see(page, 'bell_stranger made a new post (SHM)')

  await page.goto('/profile')
  await button(page, 'My subscriptions').click()
  // After the reload, the count in this name shows that the choice was stored.
  await button(page, 'Choose categories (1 selected)').click()
  const isOff = isStored('DELETE')
  await button(page, 'SHM').click()
  await isOff
  await unsubscribe.click()
  await unsubscribe.waitFor({ state: 'detached' })
  expect((await client.from('subscriptions').select().throwOnError()).data).toEqual([])
})

test('a badge can be copied as a picture', async () => {
  const { page, context } = await openAppAs(await signIn('kit'), '/profile/badges')
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await button(page, 'Share the “Photo Creator” badge').click()
  await button(page, 'Copy image').click()
  await see(page, 'Image copied')
  // Runs in the page, where the clipboard is. `getType` rejects if there is no PNG, and
  // `createImageBitmap` if the data is not a readable picture. The width is returned because a
  // bitmap can't leave the page.
  const width = await page.evaluate(async () => {
    const [copied] = await navigator.clipboard.read()
    return (await createImageBitmap(await copied!.getType('image/png'))).width
  })
  expect(width).toBeGreaterThan(300)
})

test('the leaderboard tells members their place', async () => {
  const { session } = await addMember('newly_ranked')
  const { id } = session.user
  const fan = await addMember('first_fan')
  const fans = { follower_id: fan.session.user.id, followee_id: id }
  await fan.client.from('follows').insert(fans).throwOnError()
  await addPost(id, 'My first like')
  await sql(`insert into post_likes (post_id, user_id)
    select id, '${fan.session.user.id}' from posts where author_id = '${id}'`)
  // The rankings are computed only from time to time.
  await sql('delete from private.rankings')

  const { page } = await openAppAs(session, '/leaderboard')
  // The place and the number of ranked members depend on the rest of the community, so any digits
  // pass. The last 1 is the single like inserted above.
  await see(page, /^You're currently #\d+ \(of \d+ ranked · 1\)$/)
  await page.getByRole('radio', { name: 'Most comments' }).click()
  await see(page, "You're not on this leaderboard yet")
  await page.getByRole('tab', { name: 'Followers' }).click()
  const own = button(page, /@newly_ranked/)
  await scrollTo(page, own)
  await follow(own, button(page, 'Edit profile'))
})

test('a block keeps messages away, until it is lifted in the settings', async () => {
  const { session } = await addMember('blocker')
  const other = (await addMember('blocked_one')).session
  const { page } = await openAppAs(session, `/user/${other.user.id}`)
  await button(page, 'This collector').click()
  await button(page, 'Block this collector').click()
  await button(page, 'Block').last().click()
  await see(page, "You won't see their posts or comments")

  const { page: theirs } = await openAppAs(other, `/user/${session.user.id}`)
  await button(theirs, 'Message').click()
  await see(theirs, 'One of you has blocked the other.')
  await button(theirs, 'OK').click()

  await page.goto('/profile/settings')
  await button(page, 'Unblock, blocked_one').click()
  await see(page, "You haven't blocked anyone")
  // Their page was not reloaded since the refusal: the same button now has to lead to the
  // conversation.
  await button(theirs, 'Message').click()
  await theirs.waitForURL(/\/messages\//)
})

test('the starter tasks count whom a newcomer follows, and can return to the home screen', async () => {
  const { client, session } = await addMember('starter')
  const { page } = await openAppAs(session)
  // Exact, because 'Me' is also part of words such as 'Messages'.
  const tab = (name: string) => page.getByRole('tab', { name, exact: true })
  // Ignores copies of the text on screens that are mounted but not visible. So 'hidden' below
  // means that no visible card is left.
  const card = page.getByText(/^Getting started/).filter({ visible: true })
  await card.waitFor()
  await button(page, 'Close').click()
  await card.waitFor({ state: 'hidden' })

  await tab('Me').click()
  await button(page, 'Starter tasks').click()
  await page.getByRole('checkbox', { name: 'Follow 3 collectors' }).click()
  for (const name of ['米卡', '老文', '雲櫃手記官方']) await button(page, `Follow, ${name}`).click()
  await see(page, 'Getting started · 2/3')
  await button(page, 'Show starter tasks on Home again').click()
  await button(page, /^OK$/).click()
  await button(page, 'Close').last().click()
  await tab('Home').click()
  await card.waitFor()
  // Takes back the follows, as the three accounts belong to the community that other tests use
  // too.
  await client.from('follows').delete().eq('follower_id', session.user.id).throwOnError()
})
