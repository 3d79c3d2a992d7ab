import { createClient, type Session } from '@supabase/supabase-js'
import type { Browser, Locator, Page } from 'playwright-core'

import { runSql } from '../dev/testing/backend'
import { TOS_VERSION } from '../lib/core/addresses'
import { settings } from '../lib/core/settings'
import { idOfMember } from '../supabase/seed/members'
import { mailedCode, openApp } from './app'
import { touch } from './touch'

const withoutStorage = { auth: { persistSession: false, autoRefreshToken: false } }

/** Returns a client that bypasses the RLS policies. */
export const operator = () =>
  createClient(process.env.BACKEND_URL!, process.env.SERVICE_KEY!, withoutStorage)

/** Runs SQL, for what operators do without a screen. */
export const sql = <Row = unknown>(statement: string) =>
  runSql<Row>({ url: process.env.BACKEND_URL!, serviceKey: process.env.SERVICE_KEY! }, statement)

const PASSWORD = 'Only for these tests'
const emailOf = (name: string) => `${name}@tandrelix.example`

/**
 * Signs in with the password, in a new session as on another phone. `signIn` or `addMember` must
 * have set the password before.
 */
export async function enter(name: string) {
  const client = createClient(process.env.BACKEND_URL!, settings.supabaseAnonKey, withoutStorage)
  const { data, error } = await client.auth.signInWithPassword({
    email: emailOf(name),
    password: PASSWORD,
    options: { captchaToken: 'preview-captcha-test' },
  })
  if (error) throw error
  return { client, session: data.session }
}

/**
 * Signs in a member of the demo community without the sign-in screen. Uses a password, since a new
 * code would invalidate the one that another test waits for.
 */
export async function signIn(name: string): Promise<Session> {
  const { admin } = operator().auth
  const changed = await admin.updateUserById(idOfMember(name), { password: PASSWORD })
  if (changed.error) throw changed.error
  return (await enter(name)).session
}

/** Creates a member for one test alone. */
export async function addMember(name: string) {
  const account = { email: emailOf(name), password: PASSWORD, email_confirm: true }
  const { error } = await operator().auth.admin.createUser(account)
  if (error) throw error
  const member = await enter(name)
  await member.client
    .rpc('complete_onboarding_with_consent', {
      p_username: name,
      p_display_name: name,
      p_main_categories: ['figma'],
      p_city: null,
      p_birth_year: 1990,
      p_tos_version: TOS_VERSION,
      p_social_promotion: false,
      p_adult_confirmed: false,
    })
    .throwOnError()
  return member
}

/**
 * Adds a post whose picture doesn't exist, and returns its id. By default, it is too old to appear among the
 * newest posts.
 */
export async function addPost(
  author_id: string,
  caption: string,
  categories: string[] = [],
  created_at = '2025-01-01T00:00:00Z',
): Promise<string> {
  const { data: post } = await operator()
    .from('posts')
    .insert({ author_id, caption, categories, created_at })
    .select('id')
    .single()
    .throwOnError()
  const image = { storage_path: `${author_id}/entry.jpg`, width: 800, height: 600, sort_order: 0 }
  await operator()
    .from('post_images')
    .insert({ post_id: post.id, ...image })
    .throwOnError()
  return post.id
}

/** Adds a listing without photos, and returns its id. */
export async function addListing(seller_id: string, values: object): Promise<string> {
  const terms = { authenticity: 'official', negotiable: false, trade_methods: ['seven_eleven'] }
  const { data } = await operator()
    .from('listings')
    .insert({ seller_id, price: 800, ...terms, ...values })
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

/** Signs in with a mailed code, on the sign-in screen or in its dialog. */
export async function enterMailedCode(page: Page, email: string) {
  await page.getByLabel('Email', { exact: true }).fill(email)
  await page.getByRole('button', { name: 'Send verification code' }).click()
  const field = page.getByPlaceholder('123456')
  await field.waitFor()
  await field.fill(await mailedCode(email))
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
}

/** Returns what is stored on a phone on which the member is signed in. */
export function signedInStorage(session: Session, appUrl = process.env.APP_URL!) {
  const stored = { name: 'secure:sb-127-auth-token', value: JSON.stringify(session) }
  return { cookies: [], origins: [{ origin: new URL(appUrl).origin, localStorage: [stored] }] }
}

/** Opens the app on a new phone on which the member is already signed in. */
export const openAppAs = (
  session: Session,
  path = '/',
  options: Parameters<Browser['newContext']>[0] = {},
) => openApp(path, { storageState: signedInStorage(session), ...options })

/** Drags a finger down the middle of the screen. */
export const pullDown = (page: Page) =>
  touch(page, [
    [
      { x: 195, y: 400 },
      { x: 195, y: 600 },
    ],
  ])

/** Scrolls down until the target is visible. */
export async function scrollTo(page: Page, target: Locator) {
  await page.mouse.move(195, 500)
  for (let turns = 0; turns < 60 && !(await target.isVisible()); turns++) {
    await page.mouse.wheel(0, 400)
    await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => drawn(null))))
  }
}

/** Replaces the direct conversation of two members by an empty one, and returns its id. */
export async function createDm(...members: [Session, Session]): Promise<string> {
  const ids = members.map(({ user }) => user.id).sort()
  const dm_key = ids.join(':')
  const conversations = operator().from('conversations')
  await conversations.delete().eq('dm_key', dm_key).throwOnError()
  const { data } = await conversations
    .insert({ type: 'dm', dm_key })
    .select('id')
    .single()
    .throwOnError()
  const accepted_at = new Date().toISOString()
  await operator()
    .from('conversation_members')
    .insert(ids.map((user_id) => ({ conversation_id: data.id, user_id, accepted_at })))
    .throwOnError()
  return data.id
}
