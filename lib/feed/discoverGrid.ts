import { fetchPublicWebPosts, type PublicCursor } from '@/lib/core/backend/publicReads'
import { supabase } from '@/lib/core/backend/supabase'
import type { CropFractions } from '@/lib/core/images/crop'
import { firstImage } from '@/lib/core/images/imageAddresses'
import type { GridFilter } from '@/lib/feed/discoverEntry'
import { afterKeyset, newSeed, type KeysetCursor } from '@/lib/feed/feedOrder'
import { fetchGuestBotPosts, fetchGuestNormalPage } from '@/lib/feed/guestFeed'
import {
  BOT_CANDIDATE_PAGE_SIZE,
  loadRandomBotRows,
  NEWS_BOT_UID,
  shouldInterleaveBotTiles,
} from '@/lib/feed/news'
import type { PostRecord } from '@/lib/post/postRecords'

/** A post in the grid. */
export interface PostTile {
  id: string
  /** For screen readers. */
  caption: string | null
  /** The first picture's path in the bucket `post-images`. */
  thumb: string | null
  crop: CropFractions | null
  width: number | null
  height: number | null
  /** Whether the post has more than one picture. */
  multi: boolean
  is_nsfw: boolean
}

interface TileImage {
  storage_path: string
  width: number | null
  height: number | null
  crop: unknown
  sort_order: number | null
}

interface GridPost {
  id: string
  caption: string | null
  is_nsfw: boolean | null
  post_images: readonly TileImage[] | null
}

function postTile(post: GridPost): PostTile {
  const cover = firstImage(post.post_images)
  return {
    id: post.id,
    caption: post.caption,
    thumb: cover?.storage_path ?? null,
    crop: (cover?.crop as CropFractions | null | undefined) ?? null,
    width: cover?.width ?? null,
    height: cover?.height ?? null,
    multi: (post.post_images?.length ?? 0) > 1,
    is_nsfw: !!post.is_nsfw,
  }
}

export const guestPostTiles = (posts: readonly GridPost[]) => posts.map(postTile)

const PAGE_SIZE = 30
const HOT_PAGE_SIZE = 60
const NEWS_TILES = 30

export type GridCursor =
  { seed: string; offset: number } | KeysetCursor | { public: PublicCursor; seed: string } | null

export interface GridPage {
  tiles: PostTile[]
  /** Null on the last page. */
  nextCursor: GridCursor
}

const gridRows = () =>
  supabase
    .from('posts')
    .select(
      'id, caption, is_nsfw, created_at, post_images(storage_path, width, height, crop, sort_order)',
    )
    .eq('status', 'active')
    .eq('profile_only', false)

/** The cursor for what follows a page of the newest posts; null after the last page. */
function cursorAfter(page: readonly { id: string; created_at: string }[]): KeysetCursor | null {
  const last = page.length < PAGE_SIZE ? undefined : page.at(-1)
  return last ? { ts: last.created_at, id: last.id } : null
}

interface ProcedureTile {
  id: string
  caption: string | null
  thumb: string | null
  crop: unknown
  multi: boolean
  img_w: number | null
  img_h: number | null
  is_nsfw: boolean | null
}

const procedureTile = (tile: ProcedureTile): PostTile => ({
  id: tile.id,
  caption: tile.caption,
  thumb: tile.thumb,
  multi: tile.multi,
  crop: tile.crop as CropFractions | null,
  width: tile.img_w,
  height: tile.img_h,
  is_nsfw: !!tile.is_nsfw,
})

/** A page of the post grid as a member sees it. */
export async function fetchMemberGridPage(
  { sort, searchTerm, cat, scale }: GridFilter,
  cursor: GridCursor,
  signal: AbortSignal,
): Promise<GridPage> {
  const filter = {
    p_cat: cat ?? undefined,
    p_search: searchTerm || undefined,
    p_scale: scale ?? undefined,
  }
  if (sort === 'hot') {
    const { data } = await supabase
      .rpc('get_discover_hot_posts', { ...filter, p_limit: HOT_PAGE_SIZE })
      .abortSignal(signal)
      .throwOnError()
    return { tiles: data.map(procedureTile), nextCursor: null }
  }
  if (sort === 'random') {
    const { seed, offset } = cursor && 'offset' in cursor ? cursor : { seed: newSeed(), offset: 0 }
    const { data } = await supabase
      .rpc('get_discover_random_posts', {
        ...filter,
        p_seed: seed,
        p_limit: PAGE_SIZE,
        p_offset: offset,
      })
      .abortSignal(signal)
      .throwOnError()
    const isLast = data.length < PAGE_SIZE
    return {
      tiles: data.map(procedureTile),
      nextCursor: isLast ? null : { seed, offset: offset + PAGE_SIZE },
    }
  }
  const after = cursor && 'ts' in cursor ? cursor : null
  const { data } = await supabase
    .rpc('get_discover_new_posts', {
      ...filter,
      p_limit: PAGE_SIZE,
      p_cursor_created: after?.ts,
      p_cursor_id: after?.id,
    })
    .abortSignal(signal)
    .throwOnError()
  return { tiles: data.map(procedureTile), nextCursor: cursorAfter(data) }
}

/** A page of the post grid as a guest sees it. */
export async function fetchGuestGridPage(
  { sort, searchTerm, cat, scale }: GridFilter,
  cursor: GridCursor,
): Promise<GridPage> {
  const { public: after, seed } =
    cursor && 'public' in cursor ? cursor : { public: null, seed: newSeed() }
  const params = {
    sort: sort === 'new' ? 'newest' : sort,
    seed,
    search: searchTerm,
    category: cat,
    scale,
  }
  const withNews = shouldInterleaveBotTiles({ wantPosts: true, sort, searchTerm, cat, scale })
  const page = withNews
    ? await fetchGuestNormalPage(params, after)
    : await fetchPublicWebPosts<PostRecord>(params, after)
  return {
    tiles: guestPostTiles(page.items),
    nextCursor: page.next_cursor ? { public: page.next_cursor, seed } : null,
  }
}

/** The news tiles to mix into the grid, in a random order. */
export async function fetchMemberNewsTiles(signal: AbortSignal): Promise<PostTile[]> {
  const rows = await loadRandomBotRows({
    async fetchCandidatePage(afterId) {
      let ids = supabase
        .from('posts')
        .select('id')
        .eq('author_id', NEWS_BOT_UID)
        .eq('status', 'active')
        .eq('profile_only', false)
      if (afterId) ids = ids.gt('id', afterId)
      const { data } = await ids
        .order('id')
        .limit(BOT_CANDIDATE_PAGE_SIZE)
        .abortSignal(signal)
        .throwOnError()
      return data
    },
    async fetchRows(ids) {
      const { data } = await gridRows()
        .eq('author_id', NEWS_BOT_UID)
        .in('id', ids)
        .abortSignal(signal)
        .throwOnError()
      return data
    },
  })
  return rows.map(postTile)
}

export const fetchGuestNewsTiles = async (): Promise<PostTile[]> =>
  guestPostTiles(await fetchGuestBotPosts(NEWS_TILES, true))

/** A page of the news account's own posts, newest first. */
export async function fetchMemberProductPage(
  cursor: GridCursor,
  signal: AbortSignal,
): Promise<GridPage> {
  let rows = gridRows().eq('author_id', NEWS_BOT_UID)
  if (cursor && 'ts' in cursor) rows = rows.or(afterKeyset(cursor))
  const { data } = await rows
    .order('created_at', { ascending: false })
    .order('id', { ascending: false })
    .limit(PAGE_SIZE)
    .abortSignal(signal)
    .throwOnError()
  return { tiles: data.map(postTile), nextCursor: cursorAfter(data) }
}

export async function fetchGuestProductPage(cursor: GridCursor): Promise<GridPage> {
  const page = await fetchPublicWebPosts<PostRecord>(
    { author: NEWS_BOT_UID, sort: 'newest' },
    cursor && 'public' in cursor ? cursor.public : null,
  )
  return {
    tiles: guestPostTiles(page.items),
    nextCursor: page.next_cursor ? { public: page.next_cursor, seed: '' } : null,
  }
}
