import { rowsAfter } from '@/lib/core/lists/keyset'

export type FeedTab = 'explore' | 'following'
export type FeedSort = 'random' | 'newest' | 'activity'

/** Posts that a feed asks for at once; a shorter page is the last. */
export const FEED_PAGE_SIZE = 10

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
  rowsAfter([ts, id], 'created_at', 'id', 'lt')
