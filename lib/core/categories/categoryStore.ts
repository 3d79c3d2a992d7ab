import { createContext, use } from 'react'

import type { Tables } from '@/lib/core/backend/database.types'
import {
  CATEGORIES,
  categoryRegion,
  isRetiredCategory,
  resolveRetiredCategory,
  translatedName,
  type CategoryOption,
} from '@/lib/core/categories/categories'
import { PALETTE } from '@/lib/core/theme'

/** A category that the backend adds to the built-in ones. */
export type CategoryRecord = Pick<
  Tables<'categories'>,
  'code' | 'label' | 'region' | 'color_hex' | 'sort_order'
>

export interface ListedCategory extends CategoryOption {
  region: string | null
}

export const STATIC_CATEGORIES: readonly ListedCategory[] = CATEGORIES.map((category) => ({
  ...category,
  region: categoryRegion(category.value),
}))

const BUILT_IN_CODES = new Set(STATIC_CATEGORIES.map((category) => category.value))

let current: readonly ListedCategory[] = STATIC_CATEGORIES

/** The built-in categories followed by the backend's own. */
export function mergeCategories(
  rows: readonly (CategoryRecord | null | undefined)[],
): readonly ListedCategory[] {
  const added = rows
    .filter((row) => row != null)
    .filter(({ code }) => typeof code === 'string')
    .filter(({ code }) => !BUILT_IN_CODES.has(code) && !isRetiredCategory(code))
    .sort((a, b) => a.sort_order - b.sort_order)
    .map(({ code, label, region }) => ({ value: code, label, region }))
  return [...STATIC_CATEGORIES, ...added]
}

export function commitMergedCategories(list: readonly ListedCategory[]): void {
  current = list
}

export const getCategories = () => current

/** A category's name in the app's language. */
export function labelOf(code: string): string {
  const value = resolveRetiredCategory(code)
  const stored = current.find((category) => category.value === value)?.label
  return translatedName(value) ?? stored ?? value
}

/** The colour of a category's chip: one brand colour for all, in both schemes. */
export const hexOf = (_code: string) => PALETTE.light.accent

export interface CategoriesState {
  categories: readonly ListedCategory[]
  /** Whether the categories cached on the device have been read. */
  ready: boolean
  /** The state of the read from the backend. Once `ok`, codes missing from the list are invalid. */
  remote: 'pending' | 'ok' | 'error'
  reload: () => void
}

export const CategoriesContext = createContext<CategoriesState>({
  categories: STATIC_CATEGORIES,
  ready: false,
  remote: 'pending',
  reload: () => {},
})

/** Returns the current list and its state. Re-renders the component when they change. */
export const useCategories = () => use(CategoriesContext)
