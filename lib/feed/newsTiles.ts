import type { GridFilter } from '@/lib/feed/discoverModes'
import type { PostTile } from '@/lib/feed/discoverTiles'
import { interleaveEvery } from '@/lib/feed/newsInterleaving'
import { uniqueById } from '@/lib/core/lists/uniqueById'

const NEWS_EVERY = 8

/** News tiles belong to the newest posts only, and only while nothing narrows them. */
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

/** The cells of the grid. A page may repeat posts of the pages before it: the list moved on. */
export const gridTiles = (
  pages: readonly { tiles: readonly PostTile[] }[],
  newsTiles: readonly PostTile[],
): PostTile[] =>
  interleaveBotTiles(uniqueById(pages.flatMap((page) => page.tiles)), newsTiles, NEWS_EVERY)
