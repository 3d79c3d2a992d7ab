import { useTranslation } from 'react-i18next'

import { useCategories } from '@/lib/core/categories/categoryStore'

/**
 * Makes functions such as `labelOf` and `scaleLabel` usable in a render:
 * `useLiveText(labelOf)(code)`. They read the current language themselves, which the React Compiler
 * can't see. If called directly, they would go on showing the text of the first render.
 */
export function useLiveText<Args extends unknown[], Result>(
  textOf: (...args: Args) => Result,
): (...args: Args) => Result {
  'use no memo' // The returned function has to be new in every render.
  useTranslation()
  useCategories()
  return (...args) => textOf(...args)
}
