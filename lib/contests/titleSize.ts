import { hasCjk } from '@/lib/contests/look'

const MAX = 26
const MIN = 20
const LINES_MAX = 4
/** The shortest last line that looks good, as a part of the width. */
const LAST_LINE_MIN = 0.4
const LINE_HEIGHT = 1.38
/** A margin for words that are wider in some fonts: a word that doesn't fit is broken. */
const WORD_MARGIN = 1.15

/** The approximate width of a character in any font, in units of the font size. */
function characterWidth(character: string): number {
  if (hasCjk(character)) return 1
  if (character === ' ') return 0.3
  if (/[A-Z]/.test(character)) return 0.68
  return /[iljtf.,;:'!|·]/.test(character) ? 0.34 : 0.56
}

// Single CJK characters, words and spaces. A line can break between any two of them.
const TOKENS = /[\u2e80-\ud7af\uf900-\uffef]|[^\s\u2e80-\ud7af\uf900-\uffef]+|\s+/g

/** Estimates how a text breaks into lines, and returns the width of each. */
export function simulateLines(text: string, fontSize: number, width: number): number[] {
  const lines: number[] = []
  let line = 0
  let space = 0
  for (const [token] of text.matchAll(TOKENS)) {
    const length = Array.from(token).reduce((sum, one) => sum + characterWidth(one), 0) * fontSize
    if (!token.trim()) {
      if (line) space += length
      continue
    }
    if (line && line + space + length > width) {
      lines.push(line)
      line = space = 0
    }
    line += space + length
    space = 0
  }
  if (line || !lines.length) lines.push(line)
  return lines
}

const sized = (fontSize: number) => ({
  fontSize,
  lineHeight: Math.round(fontSize * LINE_HEIGHT),
})

/** The largest font size at which no word of the title is broken, but at least `MIN`. */
function wordSize(title: string, width: number): number {
  const longest = Math.max(...simulateLines(title, 1, 0))
  return Math.max(MIN, Math.min(MAX, Math.floor(width / (longest * WORD_MARGIN))))
}

/** Estimates the largest font size at which a title fits and its last line isn't too short. */
export function heroTitleSize(title: string, width: number | undefined) {
  if (!width || width <= 0 || !title) return sized(MAX)
  let fitting: number | undefined
  for (let size = wordSize(title, width); size >= MIN; size--) {
    const lines = simulateLines(title, size, width)
    if (lines.length > LINES_MAX) continue
    fitting ??= size
    if (lines.length === 1 || lines.at(-1)! >= LAST_LINE_MIN * width) return sized(size)
  }
  return sized(fitting ?? MIN)
}
