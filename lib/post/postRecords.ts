import type { QueryData } from '@supabase/supabase-js'
import type { InfiniteData } from '@tanstack/react-query'

import { supabase } from '@/lib/core/backend/supabase'
import type { CropFractions } from '@/lib/core/images/crop'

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
    .order('sort_order', { referencedTable: 'post_catalog_tags' })

type FeedRow = QueryData<ReturnType<typeof feedRows>>[number]

export type PostImageRecord = Omit<FeedRow['post_images'][number], 'crop'> & {
  /** Null for the whole picture. */
  crop: CropFractions | null
}

/** A post as its card shows it. */
export type PostRecord = Omit<FeedRow, 'post_images'> & {
  post_images: PostImageRecord[]
  /** The reader's own marks; a guest has none. */
  liked_by_me?: boolean
  saved_by_me?: boolean
}

/** A cached list of cards, page by page. */
export type FeedData = InfiniteData<PostRecord[], unknown>

/** What a grid shows of a post: its first picture. */
export interface PostCover {
  /** For screen readers. */
  caption?: string | null
  /** Its path in the bucket `post-images`. */
  thumb: string | null
  crop?: CropFractions | null
  width?: number | null
  height?: number | null
  isNsfw?: boolean
}
