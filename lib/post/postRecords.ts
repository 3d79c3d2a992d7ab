import type { QueryData } from '@supabase/supabase-js'
import type { InfiniteData } from '@tanstack/react-query'

import type { CropFractions } from '@/lib/core/images/crop'
import { supabase } from '@/lib/core/supabase'

export type FeedTab = 'explore' | 'following'
export type FeedSort = 'random' | 'newest' | 'activity'

/** Posts that a feed asks for at once; a shorter page is the last. */
export const FEED_PAGE_SIZE = 10

/** What every list of cards reads of a post. */
export const FEED_SELECT = `
  id, author_id, caption, post_type, like_count, comment_count, status, created_at, activity_at,
  updated_at, edited_at, categories, hashtags, scale, is_nsfw, engagement, sort_index,
  profile_only, for_sale, sale_price, sale_negotiable,
  profiles!posts_author_id_fkey(username, display_name, avatar_url),
  post_images(storage_path, width, height, crop, sort_order),
  post_videos(provider, video_id, sort_order, is_short),
  post_catalog_tags(catalog_items(id, name, brand, scale, series, category))
` as const

/** Reads active posts of the feeds as cards, newest first; the list adds its own filters. */
export const feedRows = (source: 'posts' = 'posts') =>
  supabase
    .from(source)
    .select(FEED_SELECT)
    .eq('status', 'active')
    .eq('profile_only', false)
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .order('sort_order', { referencedTable: 'post_images' })
    .order('sort_order', { referencedTable: 'post_videos' })

type FeedRow = QueryData<ReturnType<typeof feedRows>>[number]

export type PostImageRecord = Omit<FeedRow['post_images'][number], 'crop'> & {
  /** Null for the whole picture. */
  crop: CropFractions | null
}
export type PostVideoRecord = FeedRow['post_videos'][number]

/** A post as its card shows it. */
export type PostRecord = Omit<FeedRow, 'post_images'> & {
  post_images: PostImageRecord[]
  /** The reader's own marks; a guest has none. */
  liked_by_me?: boolean
  saved_by_me?: boolean
}

/** A cached list of cards, page by page. */
export type FeedData = InfiniteData<PostRecord[], unknown>

/** Holds the seed of the random order, which is read anew for every page. */
export interface SeedHolder {
  readonly current: string
}

export const newSeed = () => Math.random().toString(36).slice(2)

/** The random order in which the home feed opens. */
export const OPENING_SEED = newSeed()

/** The place of the last post read, in an order of newest first. */
export interface KeysetCursor {
  ts: string
  id: string
}

/** The filter for what follows that place, posts of the same moment included. */
export const afterKeyset = ({ ts, id }: KeysetCursor) =>
  `created_at.lt."${ts}",and(created_at.eq."${ts}",id.lt."${id}")`
