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

/** Somebody who is not signed in. */
export const visitor = (backend: TestBackend): AnyClient => backend.client()

/** Whom no row rule holds back. */
export const operator = (backend: TestBackend): AnyClient => backend.operator()

/** Suspends a member, as an operator does. */
export async function ban(backend: TestBackend, member: Member) {
  await operator(backend)
    .from('profiles')
    .update({ is_banned: true })
    .eq('id', member.id)
    .throwOnError()
}

export async function block(blocker: Member, blocked: Member) {
  await blocker.client
    .from('blocked_users')
    .insert({ blocker_id: blocker.id, blocked_id: blocked.id })
    .throwOnError()
}

/** Turns on the second factor and signs in anew, so that the member's client owes it. */
export async function oweSecondFactor(backend: TestBackend, member: Member): Promise<Member> {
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

/** Publishes a post with one picture and answers its id. */
export async function publish(member: Member, caption = '', changes: object = {}): Promise<string> {
  const { data } = await member.client
    .rpc('create_post_with_media', {
      p_caption: caption,
      p_post_type: 'photo',
      p_categories: ['figma'],
      p_is_nsfw: false,
      p_profile_only: false,
      p_images: [{ path: `${member.id}/cover.jpg`, width: 800, height: 600, crop: null }],
      p_tag_ids: [],
      p_videos: [],
      p_scale: null,
      ...changes,
    })
    .throwOnError()
  return data
}

/** Posts that are simply there: members may publish only so many in a minute. */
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

/** What became of a request: `ok`, or the code and text of its refusal. */
export async function outcome(
  request: PromiseLike<{ error: { code?: string; message: string } | null }>,
): Promise<string> {
  const { error } = await request
  return error ? `${error.code} ${error.message}` : 'ok'
}
