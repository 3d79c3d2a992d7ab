import { useTranslation } from 'react-i18next'

import { useCategories } from '@/lib/core/categories/categoryStore'

/**
 * `labelOf`, `scaleLabel` and their like for use while drawing: `useLiveText(labelOf)(code)`.
 * They look up the language by themselves, which compiled components cannot see: called directly,
 * they would go on showing the text of the first render.
 */
export function useLiveText<Args extends unknown[], Result>(
  textOf: (...args: Args) => Result,
): (...args: Args) => Result {
  'use no memo' // A function that is new in every render is the point.
  useTranslation()
  useCategories()
  return (...args) => textOf(...args)
}
