import { createClient } from '@supabase/supabase-js'

import type { Database } from '@/lib/core/backend/database.types'
import { fetchWithTimeout } from '@/lib/core/backend/requests'
import { settings } from '@/lib/core/settings'

const PUBLIC_BROWSE_AUTH_OPTIONS = {
  persistSession: false,
  autoRefreshToken: false,
  detectSessionInUrl: false,
} as const

/** Always sends requests as a guest, even while a member is signed in. */
const publicClient = createClient<Database>(settings.supabaseUrl, settings.supabaseAnonKey, {
  auth: { ...PUBLIC_BROWSE_AUTH_OPTIONS, storageKey: 'tandrelix-public-browse' },
  global: { fetch: fetchWithTimeout },
})

type PublicProcedure = keyof Database['public']['Functions'] & string

/**
 * Calls a database function as a guest. These functions return untyped JSON, so the caller names
 * the type of the result.
 */
export async function publicRpc<Answer>(
  name: PublicProcedure,
  args: Record<string, unknown>,
): Promise<Answer> {
  const { data, error } = await publicClient.rpc(name, args)
  if (error) throw error
  return data as Answer
}

/** An opaque value. Send it back unchanged to get the next page. */
export type PublicCursor = unknown

export interface PublicPageRecord<Row> {
  items: Row[]
  /** Null on the last page. */
  next_cursor?: PublicCursor
}

export interface PublicPostOptions {
  sort?: string
  /** The same seed gives the same random order again. */
  seed?: string | null
  search?: string | null
  category?: string | null
  scale?: string | null
  postType?: string | null
  author?: string | null
  id?: string | null
  saleOnly?: boolean
}

export interface PublicProfile<Profile extends { id: string }, Link> {
  profile: Profile
  stats: { followers: number; following: number; posts: number; receivedLikes: number }
  links: Link[]
}

const searchTerm = (search: string | null | undefined) => search?.trim() || null

export function publicPostParams(options: PublicPostOptions, cursor: PublicCursor = null) {
  return {
    p_limit: 20,
    p_cursor: cursor,
    p_sort: options.sort ?? 'newest',
    p_seed: options.seed ?? null,
    p_search: searchTerm(options.search),
    p_cat: options.category ?? null,
    p_scale: options.scale ?? null,
    p_post_type: options.postType ?? null,
    p_author: options.author ?? null,
    p_id: options.id ?? null,
    p_sale_only: options.saleOnly ?? false,
  }
}

export function fetchPublicWebPosts<Post>(
  options: PublicPostOptions = {},
  cursor: PublicCursor = null,
): Promise<PublicPageRecord<Post>> {
  return publicRpc('get_public_web_posts', publicPostParams(options, cursor))
}

export function fetchPublicWebUsers<Member>(
  search?: string | null,
  before: PublicCursor = null,
): Promise<PublicPageRecord<Member>> {
  return publicRpc('get_public_web_users', {
    p_limit: 30,
    p_before: before,
    p_search: searchTerm(search),
  })
}

export function fetchPublicWebCatalog<Item>(
  search?: string | null,
  category: string | null = null,
  scale: string | null = null,
  before: PublicCursor = null,
): Promise<PublicPageRecord<Item>> {
  return publicRpc('get_public_web_catalog', {
    p_limit: 30,
    p_before: before,
    p_search: searchTerm(search),
    p_cat: category,
    p_scale: scale,
  })
}

/**
 * Finds a profile by id or, for a tapped mention, by user name. Returns null if there is none that
 * guests may see.
 */
export function fetchPublicWebProfile<Profile extends { id: string }, Link>(
  user: string | null,
  username: string | null = null,
): Promise<PublicProfile<Profile, Link> | null> {
  return publicRpc('get_public_web_profile', { p_user: user, p_username: username })
}

export function fetchPublicWebComments<Comment>(
  post: string,
  cursor: PublicCursor = null,
): Promise<PublicPageRecord<Comment>> {
  return publicRpc('get_public_web_comments', {
    p_post: post,
    p_limit: 20,
    p_cursor: cursor,
  })
}

/** A profile without its pinned posts is better than none, so failures give an empty list. */
export async function fetchPublicWebPinnedPosts<Post>(user: string): Promise<Post[]> {
  try {
    const posts = await publicRpc<unknown>('get_public_web_pinned_posts', { p_user: user })
    return Array.isArray(posts) ? posts : []
  } catch {
    return []
  }
}
