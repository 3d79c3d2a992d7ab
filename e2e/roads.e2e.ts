/*
 * Plays whole journeys: from sign-up to a first post, a marketplace deal, a group order and a
 * contest. Except for the first, each test runs two new members side by side on pages of their
 * own, so what one does has to reach the other by notice, chat or refreshed screen. The helpers
 * below do the moving between tabs, market and notices. Direct database calls set the scene and
 * play the organizers' part, such as moving a contest through its phases. Several screens are
 * opened before a change on purpose, to show that they don't stay stale.
 */
import { join } from 'node:path'

import type { Locator, Page } from 'playwright-core'

import {
  button,
  closeBrowser,
  dialogClosed,
  follow,
  leaveAndReturn,
  openApp,
  tab,
  text,
  UNSEEN_BADGES,
} from '@/e2e/app'
import {
  addMember,
  addPost,
  enterMailedCode,
  openAppAs,
  operator,
  scrollTo,
  sql,
} from '@/e2e/members'

// Long flows through several domains. The tests navigate only by what is on the screen.
afterAll(closeBrowser)

const photo = (name: string) => join(__dirname, `../supabase/seed/photos/${name}.jpg`)

/**
 * Returns as soon as the file is handed over, not when the app has processed it. Callers therefore
 * wait for a sign of their own, such as 'Remove photo' or 'Change'.
 */
async function pickPhoto(page: Page, opener: Locator, file: string) {
  const chooser = page.waitForEvent('filechooser')
  await opener.click()
  await button(page, 'Choose from library').click()
  await (await chooser).setFiles(file)
}

/** Goes back through the open screens, then to a tab. */
async function goToTab(page: Page, name: string) {
  const back = button(page, 'Back')
  // Each round closes one screen, or ends with a click on the tab. With two screens open above the
  // tabs, it goes back twice and clicks in the third round.
  for (;;) {
    await tab(page, name).or(back).first().waitFor()
    // `isVisible()` answers at once without waiting, so it relies on the wait above.
    if (await tab(page, name).isVisible()) return tab(page, name).click()
    // Holds on to this very button. The locator would find the Back button of the next screen
    // after the click, and could wait for one that stays.
    const covered = (await back.elementHandle())!
    await back.click()
    await covered.waitForElementState('hidden')
  }
}

/** Opens the screen that a notification leads to. The notification may take a moment to arrive. */
async function openNotice(page: Page, words: RegExp, next: Locator) {
  await goToTab(page, 'Home')
  // Several notices can match, and a click needs a single one.
  const notice = button(page, words).first()
  await follow(button(page, /^Notifications/), notice)
  await follow(notice, next)
}

/**
 * Starts from the 'Me' tab each time, so it works from any screen that `goToTab` can leave. `next`
 * is what shows that the screen has opened.
 */
async function openMarket(page: Page, link: RegExp, next: Locator) {
  await goToTab(page, 'Me')
  await follow(button(page, 'Marketplace'), button(page, link))
  await follow(button(page, link), next)
}

/** Creates a member for this test alone, and opens the app on their phone. */
async function openAsNewMember(name: string) {
  const { session } = await addMember(name)
  // Adds the id to the page and context, for rows that a test writes about this member.
  return { ...(await openAppAs(session)), id: session.user.id }
}
const openAsNewMembers = (one: string, other: string) =>
  Promise.all([openAsNewMember(one), openAsNewMember(other)])

/**
 * Picks no stars: the 5.0 that the tests expect later comes from the form's preset. The caller has
 * to wait for the stored review.
 */
async function review(page: Page, opener: string, words: string) {
  await button(page, opener).click()
  await page.getByPlaceholder(/^Tell us how the trade went/).fill(words)
  await button(page, 'Submit review').click()
}

test('a guest who wants to post signs up, and the first post appears everywhere', async () => {
  const { page } = await openApp()
  await tab(page, 'Post').click()
  await enterMailedCode(page, 'first-steps@example.com')
  await page.getByPlaceholder('figure_lover').fill('first_steps')
  await text(page, 'This name is available ✓').waitFor()
  await button(page, 'Nendoroid').click()
  await page.getByLabel('Year of birth').fill('1998')
  await page.getByRole('checkbox', { name: /^Agree to the terms/ }).click()
  await button(page, "Done, let's explore!").click()

  const caption = page.getByPlaceholder(/^Tell the story/)
  // Sign-up ends on the post form that the guest asked for.
  await caption.waitFor()
  // Loads the profile while it is empty, so that 'Posts, 1' later proves that it takes up the new
  // post.
  await tab(page, 'Me').click()
  await text(page, 'No posts yet').waitFor()
  await tab(page, 'Post').click()
  await pickPhoto(page, button(page, 'Add photos'), photo('chibi-mint-catalog-1'))
  await button(page, 'Crop').last().click()
  await dialogClosed(page)
  await caption.fill('My very first shelf')
  await button(page, 'Share a Pose').click()

  await text(page, 'Your first post is live').waitFor()
  const step = { name: 'Share your first photo post', checked: true }
  await page.getByRole('checkbox', step).waitFor()
  await tab(page, 'Latest').click()
  await text(page, 'My very first shelf').waitFor()
  await tab(page, 'Me').click()
  await button(page, 'Posts, 1').or(page.getByLabel('Posts, 1')).first().waitFor()
  await follow(button(page, 'My very first shelf'), button(page, 'Post options'))
  await text(page, 'My very first shelf').waitFor()
})

test('a listing matches a wish, and the deal ends with a review from each side', async () => {
  // Stored as approved, so that both members can find the item without a further step.
  await operator()
    .from('catalog_items')
    .insert({ category: 'figma', name: 'Lantern Fox', status: 'approved' })
    .throwOnError()
  const [{ page: buyer }, { page: seller }] = await openAsNewMembers('wishing_wen', 'selling_sol')

  await tab(buyer, 'Search').click()
  await tab(buyer, 'Catalog').click()
  await buyer.getByPlaceholder(/^Search catalog/).fill('Lantern Fox')
  await follow(button(buyer, /^Lantern Fox/), button(buyer, 'Add to wishlist'))
  // The wish has to exist before the listing does: the notice to the buyer comes from matching the
  // two.
  await button(buyer, 'Add to wishlist').click()
  await button(buyer, 'OK').click()

  const search = seller.getByPlaceholder(/^Search listings/)
  await openMarket(seller, /^Browse Marketplace/, search)
  await search.fill('Lantern Fox')
  // The same search is repeated after the listing. An empty result that was kept would fail there.
  await text(seller, 'No matching listings').waitFor()
  await openMarket(seller, /^List an item/, text(seller, /^Pick from catalog/))
  await text(seller, /^Pick from catalog/).click()
  await seller.getByPlaceholder(/^Search catalog/).fill('Lantern Fox')
  await seller.getByRole('checkbox', { name: 'Lantern Fox' }).click()
  await seller.getByLabel('Price (NT$)').fill('900')
  await pickPhoto(seller, button(seller, 'Add photos'), photo('chibi-mint-catalog-1'))
  // The photo has arrived once it can be removed. Listing earlier could leave it out.
  await button(seller, 'Remove photo').waitFor()
  // Exact, because 'Taipei City' is also part of 'New Taipei City'.
  const county = seller.getByRole('radio', { name: 'Taipei City', exact: true })
  await scrollTo(seller, county)
  await county.click()
  await button(seller, 'List').click()
  await button(seller, 'OK').click()
  await button(seller, /^Lantern Fox/).waitFor()
  await openMarket(seller, /^Browse Marketplace/, search)
  await search.fill('Lantern Fox')
  await button(seller, /^Lantern Fox/).waitFor()

  await openNotice(buyer, /“Lantern Fox” was listed/, button(buyer, /NT\$900/))
  await follow(button(buyer, /NT\$900/), button(buyer, 'I want it · Send inquiry'))
  await button(buyer, 'I want it · Send inquiry').click()
  const field = (page: Page) => page.getByRole('textbox', { name: 'Type a message…' })
  await field(buyer).fill('Does the lantern light up?')
  await button(buyer, 'Send').click()

  await goToTab(seller, 'Home')
  const room = button(seller, /^wishing_wen/)
  await follow(button(seller, /^Messages/), room)
  await follow(room, field(seller))
  await text(seller, 'Does the lantern light up?').waitFor()
  await field(seller).fill('It does')
  await button(seller, 'Send').click()
  // The buyer has stayed in the conversation, so the reply has to arrive without any navigation.
  await text(buyer, 'It does').waitFor()

  await openNotice(seller, /sent an inquiry/, button(seller, 'Mark as agreed'))
  await button(seller, 'Mark as agreed').click()
  // Differs from the asking price of 900, so 'NT$850' on the buyer's side can only be the agreed
  // price.
  await seller.getByPlaceholder('Final price').fill('850')
  await button(seller, 'Confirm').click()
  await button(seller, 'Mark as completed').waitFor()

  await openNotice(buyer, /marked the deal as agreed/, text(buyer, 'Final price (agreed)'))
  await text(buyer, 'NT$850').waitFor()
  const shop = button(buyer, /^selling_sol/)
  await follow(shop, text(buyer, 'No trade reviews yet'))

  await button(seller, 'Mark as completed').click()
  await button(seller, 'Yes, complete').click()
  await review(seller, 'Review “wishing_wen”', 'Quick and kind')
  await text(seller, 'Quick and kind').waitFor()

  // The buyer has only just seen the deal and the profile: both have to show the new state.
  await openNotice(buyer, /The deal is complete/, button(buyer, 'Review “selling_sol”'))
  await text(buyer, 'Quick and kind').waitFor()
  await review(buyer, 'Review “selling_sol”', 'It glows')
  await text(buyer, 'It glows').waitFor()
  // The deal has two reviews, but the seller's profile counts the one written about the seller.
  const rating = button(buyer, /^★ 5.0 \(1 trade review\)/)
  await follow(shop, rating)
  await follow(rating, text(buyer, 'Item traded: Lantern Fox'))
})

/** An announcement as organizers write it, for an order that closes in five days. */
function announcement() {
  // Keeps the order open whenever the test runs. `getMonth()` starts at zero, hence the `+ 1`
  // below: run on 28 January, the text says 2/2.
  const closing = new Date(Date.now() + 5 * 86_400_000)
  return `Winter lights
關單：${closing.getMonth() + 1}/${closing.getDate()} 23:59
到貨：March
付款方式：匯款
1. Small lantern NT$300 限量 3
2. Tall lantern NT$520`
}

test('a group order goes from a pasted announcement to the last review', async () => {
  const [host, guest] = await openAsNewMembers('hosting_hana', 'joining_jun')
  // Makes the host an organizer before the form is opened, since no step on the screen does so.
  await operator().from('group_order_organizers').insert({ user_id: host.id }).throwOnError()
  const { page: organizer } = host
  const { page: joiner } = guest

  const paste = button(organizer, /Import from an existing post/)
  await openMarket(organizer, /^\+ New Group Buy/, paste)
  const original = organizer.getByLabel('Original text')
  await follow(paste, original)
  await original.fill(announcement())
  await button(organizer, 'Recognize text').click()
  await button(organizer, 'Apply to form').click()
  // One photo for each of the two items in the announcement.
  for (const [n, name] of ['chibi-mint-catalog-1', 'bike-black-shore-1'].entries()) {
    await pickPhoto(organizer, button(organizer, 'Add').first(), photo(name))
    // The item's 'Add' has now become 'Change', so `.first()` finds the next item in the following
    // round. Without this wait, it could find the same one again.
    await button(organizer, 'Change').nth(n).waitFor()
  }
  await button(organizer, 'Create Group Buy').click()
  await button(organizer, 'OK').click()

  await openMarket(joiner, /^Browse Marketplace/, tab(joiner, 'Group Buys'))
  await tab(joiner, 'Group Buys').click()
  await joiner.getByPlaceholder(/^Search Group Buys/).fill('Winter lights')
  const more = button(joiner, 'Small lantern +1')
  await follow(button(joiner, /^Winter lights/), more)
  // Two clicks for two pieces, within the limit of 3 in the announcement. The organizer later sees
  // '×2'.
  await more.click()
  await more.click()
  await button(joiner, /^Join 2 pieces/).click()
  await button(joiner, 'OK').click()
  await text(joiner, 'You joined 2 pieces').waitFor()

  const manage = button(organizer, 'Manage Group Buy')
  await openNotice(organizer, /joining_jun joined your Group Buy/, manage)
  await follow(manage, text(organizer, 'Small lantern×2'))
  await button(organizer, 'Close manually').click()
  // The last match is the confirmation, as 'Close manually' matches too.
  await button(organizer, 'Close').last().click()
  await button(organizer, 'OK').click()
  await review(organizer, 'Review this joiner', 'Paid at once')
  await text(organizer, '✓ Reviewed').waitFor()

  // This phone has only just shown the order as open: it must show the new state.
  await openNotice(
    joiner,
    /A Group Buy you joined has closed/,
    button(joiner, 'Review “hosting_hana”'),
  )
  await review(joiner, 'Review “hosting_hana”', 'Well packed')
  await text(joiner, 'Well packed').waitFor()
  // A review from a group order counts as a trade review, just like one from a marketplace deal.
  const rating = button(joiner, /^★ 5.0 \(1 trade review\)/)
  await follow(button(joiner, /^hosting_hana/), rating)
})

const LAMPS = 'Lamps at Dusk'

/** Creates a contest that is listed below all others, and returns its id. */
async function openContest(): Promise<string> {
  // Covers first place alone, with a badge and no title.
  const award = { rank_from: 1, rank_to: 1, badge_code: 'contest_001_rank_1', title_code: null }
  // Submission and voting would each take a day. The test doesn't wait for them, but sets the
  // phases itself.
  const [contest] = await sql<{ id: string }>(
    `select private.contest_create('dusk', '{"en": {"name": "${LAMPS}"}}',
       jsonb_build_object('submission_end_at', now() + interval '1 day',
         'voting_duration_seconds', 86400), 1, 1, '${JSON.stringify([award])}') as id`,
  )
  await sql(
    `update private.contests set created_at = now() - interval '1 year' where id = '${contest!.id}'`,
  )
  await advanceContest(contest!.id, 'upcoming', 'submission')
  return contest!.id
}

/**
 * Sets the phases strictly one after another, in the order given. Over the whole test, the contest
 * passes through upcoming, submission, review, voting and post_vote_review before it is published.
 */
async function advanceContest(contest: string, ...phases: string[]) {
  for (const phase of phases) {
    await sql(`select private.contest_set_phase('${contest}', '${phase}')`)
  }
}

test('an entry wins a contest, and its badge is celebrated and stays', async () => {
  const contest = await openContest()
  const [entrant, voter] = await openAsNewMembers('dusk_dana', 'voting_vik')
  // Entering means picking an existing post, so there has to be one before the picker opens.
  await addPost(entrant.id, 'One lamp is enough')
  const { page } = entrant
  const findContest = async (phone: Page, next: Locator) => {
    await goToTab(phone, 'Search')
    await tab(phone, 'Contests').click()
    await follow(button(phone, LAMPS), next)
  }

  await findContest(page, button(page, 'Pick a post'))
  const post = button(page, /^One lamp is enough · Enter this/)
  await follow(button(page, 'Pick a post'), post)
  await post.click()
  await button(page, 'OK').click()
  await text(page, 'Current entry').waitFor()
  // Loads the badges as they are before the award, for the profile and for the badge wall.
  await goToTab(page, 'Me')
  const award = page.getByLabel(/^Popular Vote Award, Gold tier · Earned/)
  await follow(button(page, /^Badges/), text(page, 'Popular Vote Award'))
  // `count()` doesn't wait, so a zero means something only because the wall is already on the
  // screen.
  expect(await award.count()).toBe(0)

  await advanceContest(contest, 'review', 'voting')
  const vote = button(voter.page, 'Vote for this one')
  await findContest(voter.page, button(voter.page, /^View entries and vote/))
  await follow(button(voter.page, /^View entries and vote/), vote)
  await vote.click()
  // The vote has to be in before the phase moves on, as it is the one that decides the result.
  await button(voter.page, '✓ Voted · Remove').waitFor()

  // Grants all other badges that are due first, so that the award is the latest.
  await operator().rpc('run_due_work').throwOnError()
  await advanceContest(contest, 'post_vote_review')
  await sql(`select private.contest_publish('${contest}')`)

  // The voter has no entry, and still gets the news of the results.
  await openNotice(
    voter.page,
    /Contest results have been announced/,
    button(voter.page, /dusk_dana/),
  )
  await goToTab(page, 'Home')
  // Removes the context's handler for these requests, so that they are no longer intercepted. This
  // has to come before the return to the app, which brings up the new badge.
  await entrant.context.unroute(UNSEEN_BADGES)
  await leaveAndReturn(page)
  await text(page, 'New badge unlocked').waitFor()
  await page.getByRole('heading', { name: 'Popular Vote Award' }).waitFor()
  await button(page, 'View badge wall').click()
  // The same locator that counted zero before the award: the wall loaded back then has to show the
  // badge now.
  await award.waitFor()

  const honours = page.getByRole('link', { name: /^See my badges/ })
  await openNotice(page, /Your entry placed #1/, honours)
  // Leads from the notice to the profile, whose badges button has to name the award as well.
  await follow(honours, button(page, /^Badges.*Popular Vote Award/))
})
