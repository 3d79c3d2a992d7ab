import { uniqueById } from '@/lib/core/lists/uniqueById'
import { settings } from '@/lib/core/settings'
import type { GridFilter } from '@/lib/feed/discoverEntry'
import type { PostTile } from '@/lib/feed/discoverGrid'
import { FEED_PAGE_SIZE, type FeedTab } from '@/lib/feed/feedOrder'

/** The account that publishes news. Its posts are read separately and mixed into the lists. */
export const NEWS_BOT_UID: string = settings.newsAccountId

export const withoutNewsBot = <Post extends { author_id: string }>(posts: readonly Post[]) =>
  posts.filter((post) => post.author_id !== NEWS_BOT_UID)

const NEWS_EVERY_EXPLORE = 7
const NEWS_EVERY_FOLLOWING = 5
const NEWS_EVERY_TILES = 8
const NEWS_PAGES_AHEAD = 2
const NEWS_COUNT_MIN = 10
const NEWS_COUNT_MAX = 100

const newsEvery = (tab: FeedTab) =>
  tab === 'following' ? NEWS_EVERY_FOLLOWING : NEWS_EVERY_EXPLORE

/** How many news posts the loaded pages and the next two take, in steps of ten. */
export function newsCount(tab: FeedTab, pagesLoaded: number): number {
  const pages = Math.max(pagesLoaded, 1) + NEWS_PAGES_AHEAD
  const needed = Math.ceil((pages * FEED_PAGE_SIZE) / newsEvery(tab))
  const rounded = Math.ceil(needed / NEWS_COUNT_MIN) * NEWS_COUNT_MIN
  return Math.min(rounded, NEWS_COUNT_MAX)
}

/** Puts the next of `extra` after every `every` items, for as long as there are any. */
function interleaveEvery<Item>(
  items: readonly Item[],
  extra: readonly Item[],
  every: number,
): Item[] {
  return items.flatMap((item, index) => {
    const next = (index + 1) % every === 0 ? extra[(index + 1) / every - 1] : undefined
    return next === undefined ? [item] : [item, next]
  })
}

/** Removes the news posts from a list, and inserts the latest ones at regular intervals. */
export function interleaveBotPosts<Post extends { author_id: string }>(
  posts: readonly Post[],
  newsPosts: readonly Post[],
  every = NEWS_EVERY_FOLLOWING,
  appendRest = false,
): Post[] {
  const others = withoutNewsBot(posts)
  const merged = interleaveEvery(others, newsPosts, every)
  return appendRest ? [...merged, ...newsPosts.slice(merged.length - others.length)] : merged
}

/** Reorders each page: two posts of an author are adjacent only when no others are left. */
export function interleaveFollowingPosts<Post extends { author_id: string }>(
  pages: readonly (readonly Post[])[],
): Post[] {
  const spread: Post[] = []
  let previous: string | undefined
  for (const page of pages) {
    const authors = new Map<string, Post[]>()
    for (const post of page) {
      const posts = authors.get(post.author_id)
      if (posts) posts.push(post)
      else authors.set(post.author_id, [post])
    }
    for (let left = page.length; left > 0; left--) {
      let next: string | undefined
      for (const [author, posts] of authors) {
        if (author === previous || !posts.length) continue
        if (next === undefined || posts.length > authors.get(next)!.length) next = author
      }
      previous = next ?? previous
      spread.push(authors.get(previous!)!.shift()!)
    }
  }
  return spread
}

interface HomeList<Post> {
  tab: FeedTab
  pages: readonly (readonly Post[])[]
  /** Undefined if the reader gets no news. */
  news: readonly Post[] | undefined
  hasNextPage: boolean
}

/** The list of the home feed, from the pages of its source and the latest news posts. */
export function homeFeedPosts<Post extends { id: string; author_id: string; status?: string }>({
  tab,
  pages,
  news,
  hasNextPage,
}: HomeList<Post>): Post[] {
  const isFollowing = tab === 'following'
  // Pages may overlap, since new posts shift the list between two reads.
  const posts = uniqueById(isFollowing ? interleaveFollowingPosts(pages) : pages.flat()).filter(
    // See `hideInFeeds`.
    ({ status }) => status !== 'removed',
  )
  // News alone would hide that the first page is loading or has failed.
  if (!news || !pages.length) return posts
  return interleaveBotPosts(posts, news, newsEvery(tab), isFollowing && !hasNextPage)
}

/** Whether to mix in news tiles: only among the newest posts, and only without any filter. */
export function shouldInterleaveBotTiles({
  wantPosts,
  sort,
  searchTerm,
  cat,
  scale,
}: GridFilter & { wantPosts: boolean }): boolean {
  return wantPosts && sort === 'new' && !searchTerm && !cat && !scale
}

/** Places a news tile after every `every` tiles, for as long as there are any. */
export const interleaveBotTiles = (
  tiles: readonly PostTile[],
  newsTiles: readonly PostTile[],
  every = 5,
): PostTile[] => interleaveEvery(tiles, newsTiles, every)

/** The tiles of the grid, without duplicates: new posts can shift the list between two reads. */
export const gridTiles = (
  pages: readonly { tiles: readonly PostTile[] }[],
  newsTiles: readonly PostTile[],
): PostTile[] =>
  interleaveBotTiles(uniqueById(pages.flatMap((page) => page.tiles)), newsTiles, NEWS_EVERY_TILES)

/** How many ids of news posts are read in one request. */
export const BOT_CANDIDATE_PAGE_SIZE = 500
const SAMPLE_SIZE = 30

interface NewsSource<Row> {
  /** The next candidates above an id, by id; at most `BOT_CANDIDATE_PAGE_SIZE` of them. */
  fetchCandidatePage: (afterId: string | undefined) => Promise<readonly { id: string }[]>
  fetchRows: (ids: string[]) => Promise<readonly Row[]>
  /** Draws numbers from 0 up to 1. */
  random?: () => number
}

function shuffled<Item>(items: readonly Item[], random: () => number): Item[] {
  const mixed = [...items]
  for (let last = mixed.length - 1; last > 0; last--) {
    const pick = Math.floor(random() * (last + 1))
    ;[mixed[last], mixed[pick]] = [mixed[pick]!, mixed[last]!]
  }
  return mixed
}

/** Reads a random selection of all news posts, in a random order. */
export async function loadRandomBotRows<Row extends { id: string }>({
  fetchCandidatePage,
  fetchRows,
  random = Math.random,
}: NewsSource<Row>): Promise<Row[]> {
  const candidates: string[] = []
  let page: readonly { id: string }[]
  do {
    page = await fetchCandidatePage(candidates.at(-1))
    candidates.push(...page.map(({ id }) => id))
  } while (page.length >= BOT_CANDIDATE_PAGE_SIZE)

  const ids = shuffled(candidates, random).slice(0, SAMPLE_SIZE)
  if (!ids.length) return []
  const rows = new Map((await fetchRows(ids)).map((row) => [row.id, row]))
  return ids.map((id) => rows.get(id)).filter((row) => row !== undefined)
}
