import { rowsAfter } from '@/lib/core/lists/keyset'

export type FeedTab = 'explore' | 'following'
export type FeedSort = 'random' | 'newest' | 'activity'

/** The number of posts in a page. A shorter page is the last one. */
export const FEED_PAGE_SIZE = 10

/** Holds the seed of the random order, which is read again for every page. */
export interface SeedHolder {
  readonly current: string
}

export const newSeed = () => Math.random().toString(36).slice(2)

/** The seed of the random order in which the home feed opens. */
export const OPENING_SEED = newSeed()

/** The position of the last post read, in a list with the newest first. */
export interface KeysetCursor {
  ts: string
  id: string
}

/** The filter for the posts after a cursor, including others with the same time. */
export const afterKeyset = ({ ts, id }: KeysetCursor) =>
  rowsAfter([ts, id], 'created_at', 'id', 'lt')
