import type { SupabaseClient } from '@supabase/supabase-js'
import { TOTP } from 'otpauth'

import type { TestBackend } from '@/dev/testing/backend'

/** Untyped on purpose: these tests also send what the app never would. */
export type AnyClient = SupabaseClient

export interface Member {
  client: AnyClient
  id: string
  email: string
}

const TERMS = '2026-10-30'
let members = 0

/** A member with a finished profile, signed in. */
export async function newMember(
  backend: TestBackend,
  { username = `member_${++members}` }: { username?: string } = {},
): Promise<Member> {
  const member: Member = await backend.signUp()
  await member.client
    .rpc('complete_onboarding_with_consent', {
      p_username: username,
      p_display_name: username,
      p_main_categories: ['figma'],
      p_city: null,
      p_birth_year: 1990,
      p_tos_version: TERMS,
      p_social_promotion: false,
      p_adult_confirmed: false,
    })
    .throwOnError()
  return member
}

/** Creates members with these user names, and returns them by name. */
export async function newMembers<Name extends string>(
  backend: TestBackend,
  ...names: Name[]
): Promise<Record<Name, Member>> {
  const members = await Promise.all(names.map((username) => newMember(backend, { username })))
  return Object.fromEntries(names.map((name, i) => [name, members[i]])) as Record<Name, Member>
}

/**
 * Creates members with these user names, and four more with restrictions: `blocked` by the first
 * member, `banned`, `frozen` (can't trade) and `unverified` (has not completed two-factor
 * authentication).
 */
export async function newMembersWithRestricted<Name extends string>(
  backend: TestBackend,
  first: Name,
  ...others: Name[]
) {
  const members = await newMembers(backend, first, ...others)
  const held = await newMembers(backend, 'blocked', 'banned', 'frozen', 'unverified')
  await Promise.all([
    block(members[first], held.blocked),
    ban(backend, held.banned),
    freeze(backend, held.frozen),
  ])
  return {
    ...members,
    ...held,
    unverified: await signInWithoutSecondFactor(backend, held.unverified),
  }
}

/** Somebody who is not signed in. */
export const visitor = (backend: TestBackend): AnyClient => backend.client()

/** A client that bypasses RLS. */
export const operator = (backend: TestBackend): AnyClient => backend.operator()

/** Suspends a member, as an operator does, or lifts the suspension. */
export async function ban(backend: TestBackend, member: Member, isBanned = true) {
  await operator(backend)
    .from('profiles')
    .update({ is_banned: isBanned })
    .eq('id', member.id)
    .throwOnError()
}

/** Freezes a member's trading, as a moderator does. */
export async function freeze(backend: TestBackend, member: Member) {
  await operator(backend)
    .from('profiles')
    .update({ manual_frozen: true })
    .eq('id', member.id)
    .throwOnError()
}

/** The same member after signing out. */
export const signedOut = (backend: TestBackend, member: Member): Member => ({
  ...member,
  client: visitor(backend),
})

export async function block(blocker: Member, blocked: Member) {
  await blocker.client
    .from('blocked_users')
    .insert({ blocker_id: blocker.id, blocked_id: blocked.id })
    .throwOnError()
}

export const follow = (who: Member, whom: Member) =>
  who.client.from('follows').insert({ follower_id: who.id, followee_id: whom.id })

/** Turns on two-factor authentication and signs in again. The new client has not completed it. */
export async function signInWithoutSecondFactor(
  backend: TestBackend,
  member: Member,
): Promise<Member> {
  const { mfa } = member.client.auth
  const enrolled = await mfa.enroll({ factorType: 'totp' })
  if (enrolled.error) throw enrolled.error
  const verified = await mfa.challengeAndVerify({
    factorId: enrolled.data.id,
    code: new TOTP({ secret: enrolled.data.totp.secret }).generate(),
  })
  if (verified.error) throw verified.error
  return backend.signUp(member.email)
}

const imageAt = (path: string) => ({ path, width: 800, height: 600, crop: null })

/** The path of a new upload, different at every call. */
export const newPhoto = ({ id }: Member) => `${id}/${crypto.randomUUID()}.jpg`

/** Publishes a post with one picture and returns its id. */
export async function publish(member: Member, caption = '', changes: object = {}): Promise<string> {
  const { data } = await member.client
    .rpc('create_post_with_media', {
      p_caption: caption,
      p_post_type: 'photo',
      p_categories: ['figma'],
      p_is_nsfw: false,
      p_profile_only: false,
      p_images: [imageAt(newPhoto(member))],
      p_tag_ids: [],
      p_videos: [],
      p_scale: null,
      ...changes,
    })
    .throwOnError()
  return data
}

/** Saves a post of addPost() as the editor does, with its one picture. */
export const editPost = (who: Member, post: string, changes: object = {}) =>
  who.client.rpc('update_post_with_media_v2', {
    p_contest_ack: [],
    p_post_id: post,
    p_caption: null,
    p_categories: ['figma'],
    p_is_nsfw: false,
    p_profile_only: false,
    p_images: [imageAt(`${who.id}/cover.jpg`)],
    p_tag_ids: [],
    p_videos: [],
    p_scale: null,
    ...changes,
  })

/** Inserts posts directly, because the rate limit for members is too low for many posts. */
export async function addPosts(
  backend: TestBackend,
  author: Member,
  count: number,
  values: object = {},
): Promise<string[]> {
  const { data } = await operator(backend)
    .from('posts')
    .insert(Array.from({ length: count }, () => ({ author_id: author.id, ...values })))
    .select('id')
    .throwOnError()
  const ids = data.map((post) => post.id as string)
  const cover = { storage_path: `${author.id}/cover.jpg`, width: 800, height: 600, sort_order: 0 }
  await operator(backend)
    .from('post_images')
    .insert(ids.map((post_id) => ({ post_id, ...cover })))
    .throwOnError()
  return ids
}

export async function addPost(
  backend: TestBackend,
  author: Member,
  values: object = {},
): Promise<string> {
  const [id] = await addPosts(backend, author, 1, values)
  return id!
}

export const like = (who: Member, post: string) =>
  who.client.from('post_likes').insert({ post_id: post, user_id: who.id })

export const idsOf = (rows: { id: string }[] | null) => (rows ?? []).map((row) => row.id)

/** The result of a request: `ok`, or the code and message of its error. */
export async function outcome(
  request: PromiseLike<{ error: { code?: string; message: string } | null }>,
): Promise<string> {
  const { error } = await request
  return error ? `${error.code} ${error.message}` : 'ok'
}
