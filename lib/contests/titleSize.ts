import { hasCjk } from '@/lib/contests/look'

const MAX = 26
const MIN = 20
const LINES_MAX = 4
/** A last line shorter than this part of the width looks left over. */
const LAST_LINE_MIN = 0.4
const LINE_HEIGHT = 1.38
/** Some faces are wider than others, and a word that doesn't fit is broken. */
const WORD_MARGIN = 1.15

/** Widths in units of the font size, near enough for every face of the phone. */
function characterWidth(character: string): number {
  if (hasCjk(character)) return 1
  if (character === ' ') return 0.3
  if (/[A-Z]/.test(character)) return 0.68
  return /[iljtf.,;:'!|·]/.test(character) ? 0.34 : 0.56
}

// Lines may break between any two of the first kind, and around words.
const TOKENS = /[\u2e80-\ud7af\uf900-\uffef]|[^\s\u2e80-\ud7af\uf900-\uffef]+|\s+/g

/** The widths of the lines that a text takes. */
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

/** The largest size at which a title's words stay whole. */
function wordSize(title: string, width: number): number {
  const longest = Math.max(...simulateLines(title, 1, 0))
  return Math.max(MIN, Math.min(MAX, Math.floor(width / (longest * WORD_MARGIN))))
}

/** The largest size at which a title fits and ends well, known before anything is drawn. */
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
