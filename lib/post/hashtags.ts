import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { TextInputSelectionChangeEvent } from 'react-native'

import {
  CATEGORIES,
  filterCategories,
  resolveCategoryAlias,
  translatedName,
  type CategoryOption,
} from '@/lib/core/categories/categories'
import { ALIASES_BY_CODE } from '@/lib/core/categories/categoryData'
import { getCategories } from '@/lib/core/categories/categoryStore'

const WORD = '[^\\s#@]{1,30}'
const FINISHED_HASHTAG = new RegExp(`(?<=^|\\s)[#＃](${WORD})(?=\\s)`, 'gu')
const TRAILING_HASHTAG = new RegExp(`(?:^|\\s)[#＃](${WORD})$`, 'u')
const WORD_AT_CURSOR = new RegExp(`(?:^|\\s)([#＃]?)(${WORD})$`, 'u')

const SUGGESTIONS = 6

/** The category that a hashtag's word names, if any. */
export function resolveHashtagToCategory(word: string): string | null {
  const name = word.trim().toLowerCase()
  if (!name) return null
  const hasLabel = (category: CategoryOption) => category.label.toLowerCase() === name
  const hasCode = (category: CategoryOption) => category.value.toLowerCase() === name
  return (
    CATEGORIES.find(hasLabel)?.value ??
    CATEGORIES.find(hasCode)?.value ??
    resolveCategoryAlias(name) ??
    getCategories().find((category) => hasLabel(category) || hasCode(category))?.value ??
    null
  )
}

export function hashtagSuggestions(word: string): CategoryOption[] {
  return filterCategories(word, null, getCategories()).slice(0, SUGGESTIONS)
}

/** The words of all hashtags that are followed by a space or a line break, repeats included. */
export function extractTerminatedHashtags(text: string): string[] {
  return Array.from(text.matchAll(FINISHED_HASHTAG), (match) => match[1]!)
}

/** The word of a hashtag that ends the text. */
export function extractTrailingHashtag(text: string): string | null {
  return TRAILING_HASHTAG.exec(text)?.[1] ?? null
}

const isLatinName = (name: string) => /^[a-z0-9&]+$/.test(name)
const isLatinCharacter = (character: string | undefined) =>
  !!character && /[a-z0-9]/.test(character)

/** Whether a text contains a name. A single Latin word must stand alone, others may be anywhere. */
function mentions(text: string, name: string): boolean {
  if (!isLatinName(name)) return text.includes(name)
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1))
    if (!isLatinCharacter(text[at - 1]) && !isLatinCharacter(text[at + name.length])) return true
  return false
}

/** Categories named anywhere in a caption, those with the longest names first. */
export function detectCategoriesInText(text: string | null | undefined, max = 8): CategoryOption[] {
  const lower = (text ?? '').toLowerCase()
  if (lower.trim().length < 2) return []
  return getCategories()
    .filter(({ label, value }) =>
      [label, translatedName(value) ?? '', value, ...(ALIASES_BY_CODE[value] ?? [])]
        .map((name) => name.toLowerCase())
        .some((name) => name.length >= 2 && mentions(lower, name)),
    )
    .sort((a, b) => b.label.length - a.label.length)
    .slice(0, max)
}

/** Whether a hashtag is only the first word of another category: `#Marvel Legends` isn't about Marvel. */
const beginsOtherLabel = (caption: string, word: string, code: string) =>
  getCategories().some(
    ({ label, value }) =>
      value !== code && label.startsWith(`${word} `) && caption.includes(`#${label}`),
  )

function wordBefore(caption: string, cursor: number) {
  const match = WORD_AT_CURSOR.exec(caption.slice(0, cursor))
  return match ? { word: match[2]!, isHashtag: match[1] !== '' } : null
}

/** Category suggestions while a caption is typed, and the categories that its hashtags name. */
export function useHashtagCategories(
  caption: string,
  setCaption: (caption: string) => void,
  addCategory: (code: string) => void,
) {
  const [cursor, setCursor] = useState(0)
  const [selection, setSelection] = useState<{ start: number; end: number }>()
  const handled = useRef(new Set<string>())

  const typed = wordBefore(caption, cursor)
  const isSearched = typed && (typed.isHashtag || typed.word.length >= 2)

  const addFound = useEffectEvent(addCategory)
  useEffect(() => {
    for (const word of extractTerminatedHashtags(caption)) {
      if (handled.current.has(word)) continue
      handled.current.add(word)
      const code = resolveHashtagToCategory(word)
      if (code && !beginsOtherLabel(caption, word, code)) addFound(code)
    }
  }, [caption])

  return {
    selection,
    onSelectionChange: (event: TextInputSelectionChangeEvent) => {
      setCursor(event.nativeEvent.selection.end)
      setSelection(undefined)
    },
    suggestions: isSearched ? hashtagSuggestions(typed.word) : [],
    /** Puts a suggestion in the place of the word at the cursor. */
    apply: (category: CategoryOption) => {
      const replaced = wordBefore(caption, cursor)
      if (!replaced) return
      const start = cursor - replaced.word.length - (replaced.isHashtag ? 1 : 0)
      const hashtag = `#${category.label} `
      const caret = start + hashtag.length
      // In a label with spaces, only the first word is a hashtag. It may name another category:
      // ignore it.
      for (const word of extractTerminatedHashtags(hashtag)) handled.current.add(word)
      setCaption(caption.slice(0, start) + hashtag + caption.slice(cursor))
      addCategory(category.value)
      setCursor(caret)
      setSelection({ start: caret, end: caret })
    },
    /** The category of a hashtag that ends the caption; it counts when the post is saved. */
    finalize: (): string[] => {
      const word = extractTrailingHashtag(caption)
      const code = word && !handled.current.has(word) ? resolveHashtagToCategory(word) : null
      return code ? [code] : []
    },
    /** Call it before the next post in the same field: its hashtags must count again. */
    startAnew: () => handled.current.clear(),
    /** Ignores the hashtags of a restored caption: the member may have removed their categories. */
    ignoreIn: (kept: string) =>
      extractTerminatedHashtags(kept).forEach((word) => handled.current.add(word)),
  }
}
