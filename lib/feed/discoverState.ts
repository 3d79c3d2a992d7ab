import type { CategoryDisplayGroup } from '@/lib/core/categories/categories'
import {
  categoryEntryReset,
  readCategoryParam,
  readPickParam,
  readQueryParam,
  readScaleParam,
  type checkCategoryCode,
  type DiscoverMode,
  type DiscoverSort,
} from '@/lib/feed/discoverEntry'

/** What Discover searches and shows. */
export interface DiscoverState {
  searchText: string
  mode: DiscoverMode
  sort: DiscoverSort
  cat: string | null
  scale: string | null
  /** Whether the category picker is open, the search text in it, and its selected group. */
  open: boolean
  catQuery: string
  catRegion: CategoryDisplayGroup | null
  scaleExpanded: boolean
  /** The part of the route that was applied last. */
  appliedEntryKey: string | undefined
  appliedPick: string | undefined
  /** True from when the route sets a filter until `releaseEntry`. The filter may stay longer. */
  entryActive: boolean
  entryQuery: string | undefined
  /** The category that the route asks for, until the list of categories is loaded. */
  pendingCategory: string | null
  unknownCategoryNotice: boolean
  pickerFromHomeCard: boolean
  /** How the category was chosen, and a number for each choice. */
  filterSource: 'chip' | 'picker' | 'home_card'
  filterSeq: number
  /** The post from which Discover was opened. */
  backPostId: string | null
}

export const INITIAL_DISCOVER: DiscoverState = {
  searchText: '',
  mode: 'posts',
  sort: 'random',
  cat: null,
  scale: null,
  open: false,
  catQuery: '',
  catRegion: null,
  scaleExpanded: false,
  appliedEntryKey: undefined,
  appliedPick: undefined,
  entryActive: false,
  entryQuery: undefined,
  pendingCategory: null,
  unknownCategoryNotice: false,
  pickerFromHomeCard: false,
  filterSource: 'picker',
  filterSeq: 0,
  backPostId: null,
}

/** Shared by all Discover screens, so that no two choices have the same number. */
let lastFilterSeq = 0

/** The category picker from its start, with nothing typed. */
export const OPEN_PICKER = { open: true, catQuery: '', catRegion: null } as const

const PARAMS = ['category', 'scale', 'tag', 'pick'] as const
type DiscoverParam = (typeof PARAMS)[number]
export type DiscoverParams = { [name in DiscoverParam]?: string | string[] }

/** Reads the route's parameters. A tag overrides all others; a scale overrides all but the tag. */
export function readEntry(params: DiscoverParams) {
  const tag = readQueryParam(params.tag)
  const scale = tag ? undefined : readScaleParam(params.scale)
  const isFree = !tag && !scale
  const category = isFree ? readCategoryParam(params.category) : undefined
  const pick = isFree ? readPickParam(params.pick) : undefined
  const key = tag ? `q:${tag}` : scale ? `scale:${scale}` : category
  return { tag, scale, category, pick, key }
}
export type RouteEntry = ReturnType<typeof readEntry>

/** The state in which Discover starts when another screen opens it. */
function entryStart(): Partial<DiscoverState> {
  const { q, filterOpen, ...start } = categoryEntryReset()
  return {
    ...start,
    searchText: q,
    open: filterOpen,
    entryQuery: undefined,
    cat: null,
    pendingCategory: null,
    unknownCategoryNotice: false,
  }
}

const chosen = (cat: string | null, filterSource: DiscoverState['filterSource']) => ({
  cat,
  filterSource,
  filterSeq: ++lastFilterSeq,
})

/**
 * Applies new parameters of the route, and the category that they ask for once the categories are
 * loaded. Returns the same object if nothing changes.
 */
export function applyEntry(
  state: DiscoverState,
  entry: RouteEntry,
  check: (code: string) => ReturnType<typeof checkCategoryCode>,
): DiscoverState {
  let next = state
  if (entry.key !== next.appliedEntryKey) {
    next = { ...next, appliedEntryKey: entry.key }
    if (entry.key) {
      next = {
        ...next,
        ...entryStart(),
        searchText: entry.tag ?? '',
        entryQuery: entry.tag,
        scale: entry.scale ?? null,
        pendingCategory: entry.category ?? null,
        entryActive: true,
      }
    }
  }
  if (entry.pick !== next.appliedPick) {
    next = { ...next, appliedPick: entry.pick }
    if (entry.pick) {
      next = { ...releaseEntry(next), ...entryStart(), ...OPEN_PICKER, pickerFromHomeCard: true }
    }
  }
  const status = next.pendingCategory ? check(next.pendingCategory) : undefined
  if (status === 'valid') {
    next = { ...next, ...chosen(next.pendingCategory, 'chip'), pendingCategory: null }
  } else if (status === 'invalid') {
    next = { ...next, pendingCategory: null, entryActive: false, unknownCategoryNotice: true }
  }
  return next
}

/** The parameters to remove from the route, so that the same ones take effect when sent again. */
export function paramsToRemove(
  params: DiscoverParams,
  entry: RouteEntry,
  { entryActive, pendingCategory }: DiscoverState,
): DiscoverParam[] {
  const held = PARAMS.filter((name) => params[name] !== undefined)
  const isOver = !entryActive && !pendingCategory
  return held.filter((name) => {
    if (name === 'pick') return !!(entry.pick || entry.tag || entry.scale)
    if (isOver) return true
    if (entry.tag) return name !== 'tag'
    return !!entry.scale && name === 'category'
  })
}

/**
 * Called by every control that changes the results: the filter that the route has set stays, but is
 * the reader's own from then on. A category that is still loading is dropped.
 */
export const releaseEntry = (state: DiscoverState): DiscoverState => ({
  ...state,
  entryActive: false,
  pendingCategory: null,
  unknownCategoryNotice: false,
  backPostId: null,
})

export const chooseCategory = (state: DiscoverState, cat: string | null): DiscoverState => ({
  ...releaseEntry(state),
  ...chosen(cat, state.pickerFromHomeCard ? 'home_card' : 'picker'),
  pickerFromHomeCard: false,
})

const SHORTEST_TERM = 2

/** The term to search for. `settledText` is the text at the last pause in typing. */
export function searchTermOf(
  { searchText, entryQuery, entryActive }: DiscoverState,
  settledText: string,
): string {
  if (entryQuery && searchText.trim() === entryQuery) return entryQuery
  return !entryActive && settledText.length >= SHORTEST_TERM ? settledText : ''
}
