import { readFileSync } from 'node:fs'
import { join } from 'node:path'

import { createClient, type Session } from '@supabase/supabase-js'
import type { Locator, Page } from 'playwright-core'

import { settings } from '@/lib/core/settings'

import { button, closeBrowser, follow, leaveAndReturn, openApp } from './app'
import { addMember, openAppAs, operator, scrollTo, signIn } from './members'

const PHOTOS = join(__dirname, '../supabase/seed/photos')
const COVER = join(PHOTOS, 'bike-black-shore-1.jpg')
const OTHER = join(PHOTOS, 'bike-black-shore-2.jpg')

let mika: Session
let pei: Session
beforeAll(async () => {
  ;[mika, pei] = await Promise.all([signIn('mika'), signIn('pei')])
})
afterAll(closeBrowser)

/** Publishes a post that is too old to appear among the newest, where other tests look. */
async function publish(author: Session, caption: string): Promise<{ id: string; photo: string }> {
  const photo = `${author.user.id}/${Date.now()}.jpg`
  const { storage } = operator()
  const stored = await storage
    .from('post-images')
    .upload(photo, readFileSync(COVER), { contentType: 'image/jpeg' })
  if (stored.error) throw stored.error
  const { data } = await operator()
    .from('posts')
    .insert({ author_id: author.user.id, caption, created_at: '2025-01-01T00:00:00Z' })
    .select('id')
    .single()
    .throwOnError()
  const image = { storage_path: photo, width: 1280, height: 960, sort_order: 0 }
  await operator()
    .from('post_images')
    .insert({ post_id: data.id, ...image })
    .throwOnError()
  return { id: data.id, photo }
}

const commentField = (page: Page) => page.getByRole('textbox', { name: /^Add a comment/ })

test('comments can be loaded, answered, edited and deleted; guests sign in to like', async () => {
  const { id } = await publish(mika, 'What do you think?')
  const comments = Array.from({ length: 23 }, (_, n) => ({
    post_id: id,
    author_id: mika.user.id,
    body: `Thought ${n + 1}`,
    created_at: new Date(Date.now() - 60_000 * (60 - n)).toISOString(),
  }))
  await operator().from('comments').insert(comments).throwOnError()

  const { page } = await openAppAs(pei, `/post/${id}`)
  await page.getByText('Thought 1', { exact: true }).waitFor()
  await button(page, 'Reply').first().click()
  await commentField(page).pressSequentially('Ask @mik')
  await button(page, /^米卡\s*@mika$/).click()
  await button(page, 'Send').click()
  const reply = page.getByText('Ask @mika', { exact: true })
  await reply.waitFor()

  await button(page, 'Edit').click()
  await commentField(page).fill('Ask somebody else')
  await button(page, 'Update').click()
  await page.getByText('Ask somebody else').waitFor()
  await page.getByText(/Just now · Edited/).waitFor()

  await commentField(page).fill('The last word')
  await button(page, 'Send').click()
  await page.getByText('The last word').waitFor()
  await scrollTo(page, page.getByText('Thought 23'))
  await button(page, 'Delete').last().click()
  await button(page, 'Delete').last().click()
  await page.getByText('The last word').waitFor({ state: 'detached' })

  const guest = await openApp(`/post/${id}`)
  await scrollTo(guest.page, guest.page.getByText('Thought 23'))
  const news = { post_id: id, author_id: mika.user.id, body: 'Written meanwhile' }
  await operator().from('comments').insert(news).throwOnError()
  await guest.page.clock.install()
  await guest.page.clock.fastForward(31_000)
  await leaveAndReturn(guest.page)
  await guest.page.getByText('Written meanwhile').waitFor()
  await button(guest.page, 'Like').last().click()
  await button(guest.page, 'Send verification code').waitFor()
})

/** Opens a post as its author, and from there the form to edit it. */
async function openForm(postId: string): Promise<Page> {
  const { page } = await openAppAs(mika, `/post/${postId}`)
  await button(page, 'Post options').click()
  await page.getByText('Edit post', { exact: true }).click()
  return page
}

test('an author changes a post and deletes it, with all of its photos', async () => {
  const { id, photo } = await publish(mika, 'First version')
  const page = await openForm(id)
  await page.getByRole('textbox', { name: 'Caption' }).fill('Second version')

  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Add photos').click()
  await page.getByText('Choose from library').click()
  await (await chooser).setFiles(OTHER)
  await page.getByText(/^All photos in a post/).waitFor()
  await button(page, 'Crop').last().click()
  await page.getByText('New', { exact: true }).waitFor()
  await button(page, 'Remove photo').first().click()
  await button(page, 'Save changes').click()
  await button(page, 'Post options').waitFor()
  await page.getByText('Second version').waitFor()
  await page.getByText(/ · Edited$/).waitFor()

  const addressOf = (path: string) =>
    operator().storage.from('post-images').getPublicUrl(path).data.publicUrl
  const { data } = await operator().from('post_images').select('storage_path').eq('post_id', id)
  expect(data).toHaveLength(1)
  const added = data![0]!.storage_path
  const answers = async () =>
    Promise.all([photo, added].map(async (path) => (await fetch(addressOf(path))).ok))
  expect(await answers()).toEqual([false, true])

  await button(page, 'Post options').click()
  await page.getByText('Delete post').click()
  await button(page, 'Delete').click()
  await page.waitForURL((url) => !url.pathname.startsWith('/post'))
  expect(await answers()).toEqual([false, false])
})

test('an edit keeps the videos and products that it does not touch', async () => {
  const { id } = await publish(mika, 'Two clips and a figure')
  const { data: product } = await operator()
    .from('catalog_items')
    .insert({ category: 'figma', name: 'Paper Heron', status: 'approved' })
    .select('id')
    .single()
    .throwOnError()
  const tag = { post_id: id, catalog_item_id: product.id }
  await operator().from('post_catalog_tags').insert(tag).throwOnError()
  const clips = ['aqz-KE-bpKQ', 'abcdefghijk'].map((video_id, sort_order) => ({
    post_id: id,
    video_id,
    sort_order,
  }))
  await operator().from('post_videos').insert(clips).throwOnError()

  const page = await openForm(id)
  await button(page, 'Delete').first().click()
  await button(page, 'Save changes').click()
  await page.getByText(/ · Edited$/).waitFor()
  await button(page, 'Paper Heron').waitFor()
  const { data } = await operator().from('post_videos').select('video_id').eq('post_id', id)
  expect(data).toEqual([{ video_id: 'abcdefghijk' }])
})

/** Returns the id of a post whose caption and pictures can't be changed because of a contest. */
async function lockedEntry(author: Session): Promise<string> {
  const client = createClient(process.env.BACKEND_URL!, settings.supabaseAnonKey, {
    accessToken: async () => author.access_token,
  })
  const own = await client.from('posts').select('id').eq('author_id', author.user.id).throwOnError()
  const rules = await Promise.all(
    own.data.map(({ id }) => client.rpc('contest_post_constraints', { p_post: id }).throwOnError()),
  )
  return rules.find(({ data }) => data.locked)!.data.post_id
}

test('a forbidden change to a contest entry is refused with the reason', async () => {
  const page = await openForm(await lockedEntry(mika))
  const caption = page.getByRole('textbox', { name: 'Caption' })
  const written = await caption.inputValue()
  await caption.fill('Another story')
  await button(page, 'Save changes').click()
  await page.getByText('Entry is locked').waitFor()
  await page.getByText(/the deadline has passed/).waitFor()
  await button(page, 'OK').click()

  await caption.fill(written)
  const scale = page.getByRole('radio', { name: /^1\//, checked: false }).first()
  const chosen = await scale.textContent()
  await scale.click()
  await button(page, 'Save changes').click()
  await button(page, `Explore ${chosen} photos`).waitFor()
})

/** Sends a report through the dialog that `opener` opens. */
async function report(page: Page, opener: Locator) {
  await opener.click()
  await page.getByRole('radio', { name: 'Spam or ads' }).click()
  await button(page, 'Submit report').click()
  await page.getByText(/^Report received/).waitFor()
}

test('a reader sees how the price has changed, asks the author and keeps the post', async () => {
  const { session: author } = await addMember('window_dresser')
  const { id } = await publish(author, 'Looking for a new home')
  const { page } = await openAppAs(author, `/post/${id}`)
  const sell = async (opener: string, price: string, option: string) => {
    await button(page, opener).click()
    await page.getByRole('switch', { name: option }).click()
    await page.getByPlaceholder(/^Price/).fill(price)
    await button(page, 'Save').last().click()
    await page.getByText(`NT$${price}`, { exact: true }).waitFor()
  }
  await sell('Mark for sale / set price', '900', 'This post is for sale')
  await sell('Edit price', '750', 'Price negotiable')
  await button(page, 'Post options').click()
  await button(page, 'Pin to profile').click()
  await page.getByText(/^Pinned/).waitFor()

  const { session } = await addMember('window_shopper')
  const reader = (await openAppAs(session, `/post/${id}`)).page
  await reader.getByText('Price：NT$900 → NT$750').waitFor()
  await button(reader, /^Price edit history/).click()
  await reader.getByText('Sale status：Not for sale → For sale').waitFor()
  await button(reader, 'Like').click()
  await button(reader, '1 like').waitFor()
  await button(reader, 'Save').click()
  await button(reader, 'Post options').click()
  await report(reader, reader.getByText('Report this post'))

  await button(reader, 'Message to ask').click()
  await button(reader, /^Looking for a new home$/).waitFor()
  await reader.goBack()
  const pin = reader.getByLabel('Pinned', { exact: true })
  await follow(button(reader, /@window_dresser/), pin)

  await reader.goto('/collection')
  await reader.getByRole('tab', { name: 'Saved posts' }).click()
  await button(reader, 'Looking for a new home').click()
  await button(reader, '1 like').waitFor()
})

test('a photo in a comment can be opened, liked, answered and reported', async () => {
  const { id } = await publish(mika, 'Show me yours')
  const { page } = await openAppAs(pei, `/post/${id}`)
  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Add photos').click()
  const library = await chooser
  await button(page, '…').waitFor()
  await library.setFiles(OTHER)
  await button(page, 'Remove photo').waitFor()
  await button(page, 'Send').click()
  await button(page, 'Remove photo').waitFor({ state: 'detached' })

  const author = (await openAppAs(mika, `/post/${id}`)).page
  await author.getByLabel('Photo 1 of 1').nth(1).click()
  await author.getByTestId('viewer-pages').locator('img[src*="comment-images"]').waitFor()
  await button(author, 'Close').click()
  await button(author, 'Like').last().click()
  await button(author, 'Reply').click()
  await commentField(author).fill('Same place, better light')
  await button(author, 'Send').click()
  await author.getByText('Same place, better light').waitFor()
  await button(author, 'Hide replies').click()
  await button(author, 'View 1 reply').waitFor()
  await report(author, button(author, 'Report'))

  await page.reload()
  await button(page, 'Like, 1').waitFor()
  await button(page, 'View 1 reply').click()
  await page.getByText('Same place, better light').waitFor()
})

test('a post can be shared to other apps', async () => {
  const { id } = await publish(mika, 'Pass it on')
  const { page, context } = await openAppAs(pei, `/post/${id}`)
  const shareWith = async (target: string) => {
    await button(page, 'Share').click()
    await button(page, target).click()
  }
  const shared = new RegExp(`Pass it on\\s+https://.+/post/${id}`)
  await context.route('https://line.me/**', (route) => route.fulfill({ body: '' }))
  const opened = context.waitForEvent('page')
  await shareWith('Share to LINE')
  const line = await opened
  expect(new URL(line.url()).searchParams.get('text')).toMatch(shared)
  await line.close()
  await shareWith('Share via other apps')
  await page.getByRole('alertdialog').getByText(shared).waitFor()
})
