import { resources } from '@/locales/catalogs'

import {
  ALIASES_BY_CODE,
  BUILT_IN_CATEGORIES,
  WORDS_BY_TITLE,
} from '@/lib/core/categories/categoryData'
import { i18n } from '@/lib/core/texts/i18n'

export const REGIONS = ['cn', 'jp', 'us', 'ip', 'other'] as const
export type CategoryRegion = (typeof REGIONS)[number]

export const CATEGORY_DISPLAY_GROUPS = ['asia', 'western', 'ip', 'other'] as const
export type CategoryDisplayGroup = (typeof CATEGORY_DISPLAY_GROUPS)[number]

export interface CategoryOption {
  value: string
  label: string
  /** One of `REGIONS`. Missing in `CATEGORIES`: `categoryRegion` knows it. */
  region?: string | null
}

export const CATEGORIES: readonly CategoryOption[] = BUILT_IN_CATEGORIES.map(
  ({ value, label }) => ({ value, label }),
)

export const CATEGORY_REGION: ReadonlyMap<string, CategoryRegion> = new Map(
  BUILT_IN_CATEGORIES.map(({ value, region }) => [value, region]),
)

/** Normalised search names, each with the code it stands for. */
export const CATEGORY_ALIASES: ReadonlyMap<string, string> = invert(ALIASES_BY_CODE)

/** The translated names by code, for each language that has some. */
const NAMES_BY_LANGUAGE: ReadonlyMap<string, ReadonlyMap<string, string>> = new Map(
  (['en', 'ja'] as const).map((language) => [
    language,
    new Map(Object.entries(resources[language].categories.name)),
  ]),
)

/** The names that the app shows in English and Japanese. */
export const TRANSLATED_CATEGORIES: readonly CategoryOption[] = [
  ...NAMES_BY_LANGUAGE.values(),
].flatMap((names) => Array.from(names, ([value, label]) => ({ value, label })))

/** Normalised translated names, each with its code. As among the aliases, `other` has none. */
const CODE_BY_TRANSLATION: ReadonlyMap<string, string> = new Map(
  TRANSLATED_CATEGORIES.filter(({ value }) => value !== 'other').map(({ value, label }) => [
    normAlias(label),
    value,
  ]),
)

/** Codes that are no longer offered but may still be stored, with what replaces them. */
export const RETIRED_CATEGORY_CODES: ReadonlyMap<string, string> = new Map([['modonghe', 'mn']])

/** Normalised search words, each with the title that a catalog search also looks for. */
export const TERM_ALIASES: ReadonlyMap<string, string> = invert(WORDS_BY_TITLE)

/** Makers from other regions that are listed in the Asian group, where collectors look for them. */
const SHOWN_AS_ASIAN = new Set(['threezero', 'inart', 'hottoys', 'enterbay'])

const FUZZY_TARGETS = CATEGORIES.map((category) => ({
  category,
  targets: new Set([
    normAlias(category.label),
    category.value,
    ...(ALIASES_BY_CODE[category.value] ?? []),
  ]),
}))

function invert(table: Readonly<Record<string, readonly string[]>>): ReadonlyMap<string, string> {
  return new Map(
    Object.entries(table).flatMap(([target, words]) => words.map((word) => [word, target])),
  )
}

/** Japanese keyboards also type full-width letters (ＳＨＦ) and half-width kana (ｶﾞﾝﾌﾟﾗ). */
function withUsualWidths(text: string): string {
  return text.normalize('NFKC').toLowerCase()
}

export function normAlias(text: string): string {
  return withUsualWidths(text).replace(/[\s.・·-]/g, '')
}

/** The category that an alias or a translated name stands for, if any. */
export function resolveCategoryAlias(text: string): string | null {
  const name = normAlias(text)
  return CATEGORY_ALIASES.get(name) ?? CODE_BY_TRANSLATION.get(name) ?? null
}

export function isRetiredCategory(code: string): boolean {
  return RETIRED_CATEGORY_CODES.has(code)
}

export function resolveRetiredCategory(code: string): string {
  return RETIRED_CATEGORY_CODES.get(code) ?? code
}

/** Returns the titles that a catalog search looks for in addition to the typed term. */
export function expandSearchTerm(text: string): string[] {
  const title = TERM_ALIASES.get(normAlias(text))
  return title ? [title] : []
}

/**
 * A category's name in the app's language; undefined if only the stored one exists. Doesn't use
 * `i18n.t`, which is slow: while a caption is typed, each letter looks up the names of all categories.
 */
export const translatedName = (code: string): string | undefined =>
  NAMES_BY_LANGUAGE.get(i18n.language)?.get(code)

export function categoryRegion(code: string): CategoryRegion {
  return CATEGORY_REGION.get(code) ?? 'other'
}

export function categoryDisplayGroup(code: string, region?: string | null): CategoryDisplayGroup {
  const from = region || categoryRegion(code)
  if (from === 'cn' || from === 'jp') return 'asia'
  if (from === 'us') return 'western'
  if (from === 'ip') return 'ip'
  return from === 'other' && SHOWN_AS_ASIAN.has(code) ? 'asia' : 'other'
}

/**
 * The fewest insertions, deletions, substitutions and swaps of neighbours that turn `pattern`
 * into some substring of `text`.
 */
export function approxSubstringDistance(pattern: string, text: string): number {
  let beforeLast: number[] = []
  let last: number[] = new Array(text.length + 1).fill(0)
  for (let i = 1; i <= pattern.length; i++) {
    const row = [i]
    for (let j = 1; j <= text.length; j++) {
      let cell = Math.min(
        last[j - 1]! + (pattern[i - 1] === text[j - 1] ? 0 : 1),
        last[j]! + 1,
        row[j - 1]! + 1,
      )
      const swapped =
        i > 1 && j > 1 && pattern[i - 1] === text[j - 2] && pattern[i - 2] === text[j - 1]
      if (swapped) cell = Math.min(cell, beforeLast[j - 2]! + 1)
      row.push(cell)
    }
    beforeLast = last
    last = row
  }
  return Math.min(...last)
}

const regionOf = (option: CategoryOption) => option.region || categoryRegion(option.value)

/**
 * Returns the categories that match a typed name, stored or translated. Typos are tolerated only
 * without a `list`.
 */
export function filterCategories(
  query: string,
  region: string | null,
  list: readonly CategoryOption[] = CATEGORIES,
): CategoryOption[] {
  const considered = (option: CategoryOption) => region === null || regionOf(option) === region
  const typed = withUsualWidths(query).trim()
  if (!typed) return list.filter(considered)

  const name = normAlias(typed)
  const aliasHits = new Set<string>()
  if (name)
    for (const [alias, code] of CATEGORY_ALIASES) if (alias.includes(name)) aliasHits.add(code)

  const direct = list.filter(
    (option) =>
      considered(option) &&
      (withUsualWidths(option.label).includes(typed) ||
        (name !== '' &&
          (option.value.includes(name) ||
            normAlias(translatedName(option.value) ?? '').includes(name))) ||
        aliasHits.has(option.value)),
  )
  if (direct.length > 0 || name.length < 2 || list !== CATEGORIES) return direct
  return similarCategories(name, considered)
}

function similarCategories(name: string, considered: (option: CategoryOption) => boolean) {
  const allowed = name.length <= 4 ? 1 : 2
  return FUZZY_TARGETS.filter(({ category }) => considered(category))
    .map(({ category, targets }) => ({ category, distance: closest(name, targets) }))
    .filter(({ distance }) => distance <= allowed)
    .sort((a, b) => a.distance - b.distance || a.category.label.length - b.category.label.length)
    .map(({ category }) => category)
}

function closest(name: string, targets: Iterable<string>): number {
  let best = Infinity
  for (const target of targets) {
    best = Math.min(best, approxSubstringDistance(name, target))
    if (best === 0) break
  }
  return best
}

export function filterCategoriesByDisplayGroup(
  query: string,
  group: CategoryDisplayGroup | null,
  list: readonly CategoryOption[] = CATEGORIES,
): CategoryOption[] {
  const matches = filterCategories(query, null, list)
  if (group === null) return matches
  return matches.filter((option) => categoryDisplayGroup(option.value, regionOf(option)) === group)
}
