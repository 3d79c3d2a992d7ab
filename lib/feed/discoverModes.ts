/** What Discover searches, in the order of its chips. */
export const MODES = [
  { key: 'posts' },
  { key: 'both' },
  { key: 'catalog' },
  { key: 'newproduct' },
  { key: 'users' },
] as const

export type SearchMode = (typeof MODES)[number]['key']
/** Discover shows the contests as one more mode. */
export type DiscoverMode = SearchMode | 'contests'

export type DiscoverSort = 'random' | 'new' | 'hot'

/** Which posts Discover shows, and in what order. */
export interface GridFilter {
  sort: DiscoverSort
  searchTerm: string
  cat: string | null
  scale: string | null
}
