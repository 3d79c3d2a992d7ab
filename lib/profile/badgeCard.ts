import { WEB_BASE_URL } from '@/lib/core/addresses'
import type { PersonNames } from '@/lib/core/texts/people'

/** The width and height of the card, in the units of its layout. */
export const BADGE_SHARE_CARD_SIZE = 720
export const BADGE_SHARE_URL_LABEL = WEB_BASE_URL.replace(/^https?:\/\//, '')

export const BADGE_SHARE_COLORS = {
  bgTop: '#22203a',
  bgBottom: '#13131a',
  frame: '#8b7bf0',
  glow: '#6c5ce7',
  ring: '#a89bf5',
  brand: '#a89bf5',
  heading: '#c9c2ff',
  name: '#ffffff',
  desc: '#cfcde4',
  owner: '#ececf2',
  url: '#a89bf5',
} as const

/** Where the badge is drawn: its box, and its centre. */
export const CARD_BADGE = { x: 296, y: 198, size: 128, cx: 360, cy: 262 } as const

// Text layout with estimated widths, so that every phone draws the same card ----------------------

const WIDE_RANGES = [
  [0x1100, 0x115f],
  [0x2e80, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe30, 0xfe4f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1f300, 0x1faff],
  [0x20000, 0x3fffd],
] as const

/** Whether a character is as wide as it is high: Chinese, Japanese, Korean and pictographs. */
export function isWide(character: string): boolean {
  const code = character.codePointAt(0) ?? 0
  return WIDE_RANGES.some(([first, last]) => code >= first && code <= last)
}

function characterWidth(character: string): number {
  if (isWide(character)) return 1
  if (character === ' ') return 0.32
  if (/[A-Z0-9@%&]/.test(character)) return 0.72
  return /[il.,:;'|!()[\]]/.test(character) ? 0.34 : 0.6
}

export const estimateTextWidth = (text: string, fontSize: number): number =>
  [...text].reduce((width, character) => width + characterWidth(character), 0) * fontSize

/** Splits a text where a line may break: into spaces, wide characters, and runs of other ones. */
function tokensOf(text: string): string[] {
  const tokens: string[] = []
  let isInWord = false
  for (const character of text) {
    const standsAlone = character === ' ' || isWide(character)
    if (isInWord && !standsAlone) tokens[tokens.length - 1] += character
    else tokens.push(character)
    isInWord = !standsAlone
  }
  return tokens
}

interface WrapOptions {
  maxWidth: number
  fontSize: number
  maxLines: number
}

const ELLIPSIS = '…'

/** Breaks a text into lines. A text that is too long is cut and ends in "…". */
export function wrapText(text: string, { maxWidth, fontSize, maxLines }: WrapOptions): string[] {
  const fits = (line: string) => estimateTextWidth(line, fontSize) <= maxWidth
  const lines: string[] = []
  let line = ''
  const endLine = () => {
    lines.push(line.trimEnd())
    line = ''
  }
  const isFull = () => lines.length >= maxLines

  for (const token of tokensOf(text.replace(/\s+/g, ' ').trim())) {
    if (!fits(line + token) && line.trim()) endLine()
    if (isFull()) break
    if (token === ' ' && !line) continue
    if (fits(line + token)) {
      line += token
      continue
    }
    // A word that is wider than a line.
    for (const character of token) {
      if (!fits(line + character)) endLine()
      if (isFull()) break
      line += character
    }
    if (isFull()) break
  }
  if (!isFull()) {
    if (line.trim()) endLine()
    return lines
  }
  let last = [...(lines.pop() ?? '')]
  while (last.length && !fits(last.join('') + ELLIPSIS)) last = last.slice(0, -1)
  return maxLines > 0 ? [...lines, last.join('').trimEnd() + ELLIPSIS] : []
}

export interface BadgeShareContent {
  brand: string
  heading: string
  badgeName: string
  description: string
  owner: string
  url: string
}

export interface TextBlockLayout {
  lines: { text: string; y: number }[]
  fontSize: number
  fontWeight: '800' | '700' | '400'
  color: string
}

interface BlockStyle extends Pick<TextBlockLayout, 'fontSize' | 'fontWeight' | 'color'> {
  /** The first line's baseline. */
  y: number
  lineHeight?: number
  maxLines?: number
  maxWidth?: number
}

function layOut(
  text: string,
  { y, lineHeight = 0, maxLines = 1, maxWidth = 600, ...look }: BlockStyle,
): TextBlockLayout {
  const lines = wrapText(text, { maxWidth, maxLines, fontSize: look.fontSize })
  return { ...look, lines: lines.map((line, index) => ({ text: line, y: y + index * lineHeight })) }
}

/** The card's texts from top to bottom, each centred. */
export function buildBadgeShareCardLayout(content: BadgeShareContent): TextBlockLayout[] {
  const { brand, heading, name: nameColor, desc, owner, url } = BADGE_SHARE_COLORS
  const name = layOut(content.badgeName, {
    fontSize: 40,
    fontWeight: '800',
    color: nameColor,
    y: 418,
    lineHeight: 50,
    maxLines: 2,
  })
  return [
    layOut(content.brand, { fontSize: 30, fontWeight: '800', color: brand, y: 88 }),
    layOut(content.heading, { fontSize: 22, fontWeight: '700', color: heading, y: 128 }),
    name,
    layOut(content.description, {
      fontSize: 24,
      fontWeight: '400',
      color: desc,
      y: name.lines.length > 1 ? 518 : 468,
      lineHeight: 34,
      maxLines: 3,
    }),
    layOut(content.owner, { fontSize: 24, fontWeight: '700', color: owner, y: 640, maxWidth: 560 }),
    layOut(content.url, { fontSize: 20, fontWeight: '700', color: url, y: 676 }),
  ]
}

/** The name of the owner on the card, which anybody may see. */
export const publicDisplayName = (profile: PersonNames | null, fallback: string): string =>
  profile?.display_name?.trim() || profile?.username?.trim() || fallback
