import type { CategoriesState } from '@/lib/core/categories/categoryStore'
import { useGuardedPush } from '@/lib/core/screens/guardedPush'
import { SCALES } from '@/lib/core/texts/options'

/** What Discover searches, in the order of its tabs; `newproduct` has none. */
export const MODES = [
  { key: 'posts' },
  { key: 'both' },
  { key: 'catalog' },
  { key: 'newproduct' },
  { key: 'users' },
] as const

type SearchMode = (typeof MODES)[number]['key']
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

const LONGEST_TERM = 128
const LONGEST_CODE = 64

/** A route parameter may come as a list, of which the first counts. */
function textParam(value: unknown): string | undefined {
  const first: unknown = Array.isArray(value) ? value[0] : value
  return typeof first === 'string' ? first : undefined
}

const hasSpaceOrControl = (text: string) => /[\s\u0000-\u001f\u007f]/.test(text)

/** A term to search for, from the parameter `tag`. */
export function readQueryParam(value: unknown): string | undefined {
  const term = textParam(value)?.trim()
  if (!term || term.length < 2 || term.length > LONGEST_TERM) return undefined
  return hasSpaceOrControl(term) ? undefined : term
}

export function readScaleParam(value: unknown): string | undefined {
  const text = textParam(value)
  return SCALES.find((scale) => scale === text)
}

/** A well-formed category code. `checkCategoryCode` tells whether the category exists. */
export function readCategoryParam(value: unknown): string | undefined {
  const code = textParam(value)?.trim()
  if (!code || code.length > LONGEST_CODE) return undefined
  return hasSpaceOrControl(code) || /[/\\]/.test(code) ? undefined : code
}

export function readPickParam(value: unknown): 'category' | undefined {
  return textParam(value) === 'category' ? 'category' : undefined
}

/** Custom tags are searched for with one "#" in front. */
export const customTagSearchTerm = (tag: string) => `#${tag.replace(/^#+/, '')}`

export function checkCategoryCode(
  code: string,
  categories: readonly { value: string }[],
  remote: CategoriesState['remote'],
): 'valid' | 'invalid' | 'error' | 'pending' {
  if (categories.some((category) => category.value === code)) return 'valid'
  return remote === 'ok' ? 'invalid' : remote
}

export interface DiscoverEntry {
  mode: DiscoverMode
  q: string
  scale: string | null
  sort: DiscoverSort
  filterOpen: boolean
  scaleExpanded: boolean
}

/** What Discover starts from when another screen opens it. */
export const categoryEntryReset = (): DiscoverEntry => ({
  mode: 'posts',
  q: '',
  scale: null,
  sort: 'random',
  filterOpen: false,
  scaleExpanded: false,
})

const showsPosts = (mode: DiscoverMode) => mode === 'posts' || mode === 'both'

/** Text of the button that chooses a category, in the namespace `discover`. */
export function categoryPickerLabelKey(mode: DiscoverMode) {
  if (showsPosts(mode)) return 'guide.choosePostCategory'
  return mode === 'catalog' ? 'guide.chooseCategory' : undefined
}

/** Title over the results of a category, in the namespace `discover`. */
export function categoryFilteredTitleKey(mode: DiscoverMode) {
  if (showsPosts(mode)) return 'guide.filteredTitle'
  return mode === 'catalog' ? 'guide.filteredTitleGeneric' : undefined
}

/** The post from which Discover was opened, and the filter of the chip that opened it. */
export interface CategorySource {
  code: string
  postId: string
  /** Absent for a category. */
  kind?: 'scale' | 'tag'
}

let categorySource: CategorySource | undefined

export function rememberCategorySource(source: CategorySource): void {
  categorySource = { ...source }
}

/** Opens Discover from a post and remembers the way back, unless the navigation was refused. */
export function openCategoryFromPost(navigate: () => boolean, source: CategorySource): boolean {
  if (!navigate()) return false
  rememberCategorySource(source)
  return true
}

export function clearCategorySource(): void {
  categorySource = undefined
}

export function takeCategorySource(): CategorySource | undefined {
  const source = categorySource
  clearCategorySource()
  return source
}

/** The filter that a chip on a post stands for. */
type ChipTarget = { category: string } | { scale: string } | { tag: string }
type DiscoverTarget = ChipTarget | { pick: 'category' }

/** Clears the parameters that Discover may still have from an earlier visit. */
const NO_PARAMS = { category: undefined, scale: undefined, tag: undefined, pick: undefined }

/**
 * Returns a function that opens Discover with the filter of a card's chip, or with the category
 * picker. It returns false when it ignores the second tap of a double tap.
 */
export function useOpenDiscover() {
  const push = useGuardedPush()
  return (target: DiscoverTarget): boolean => {
    clearCategorySource()
    const params = 'tag' in target ? { tag: customTagSearchTerm(target.tag) } : target
    return push({ pathname: '/(tabs)/discover', params: { ...NO_PARAMS, ...params } }, 'navigate')
  }
}

function sourceOf(chip: ChipTarget, postId: string): CategorySource {
  if ('category' in chip) return { code: chip.category, postId }
  if ('scale' in chip) return { code: chip.scale, postId, kind: 'scale' }
  return { code: customTagSearchTerm(chip.tag), postId, kind: 'tag' }
}

/** Like `useOpenDiscover`, for a post's own screen: Discover then offers a link back to it. */
export function useOpenDiscoverFromPost(postId: string) {
  const push = useGuardedPush()
  return (chip: ChipTarget): boolean => {
    const source = sourceOf(chip, postId)
    const params = { ...NO_PARAMS, ...('tag' in chip ? { tag: source.code } : chip) }
    return openCategoryFromPost(
      () => push({ pathname: '/(tabs)/discover', params }, 'dismissTo'),
      source,
    )
  }
}
