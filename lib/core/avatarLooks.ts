export const AVATAR_PALETTE = [
  '#b91c1c',
  '#c2410c',
  '#a16207',
  '#15803d',
  '#0f766e',
  '#1d4ed8',
  '#6d28d9',
  '#be185d',
] as const

export type AvatarKind = 'user' | 'group' | 'deleted'

/** Returns the palette colour for a text, always the same one (FNV-1a hash over UTF-16 units). */
export function avatarColor(seed: string | null | undefined): string {
  const text = seed?.trim() ?? ''
  let hash = 2166136261
  for (let at = 0; at < text.length; at++)
    hash = Math.imul(hash ^ text.charCodeAt(at), 16777619) >>> 0
  return AVATAR_PALETTE[hash % AVATAR_PALETTE.length]!
}

type Ranges = readonly (readonly [first: number, last: number])[]

const INVISIBLE: Ranges = [
  [0x0, 0x1f],
  [0x7f, 0x9f],
  [0xad, 0xad],
  [0x200b, 0x200f],
  [0x202a, 0x202e],
  [0x2060, 0x2060],
  [0x2066, 0x2069],
  [0xfeff, 0xfeff],
]
/** Accents, variation selectors, skin tones and tags: part of the character before them. */
const COMBINING: Ranges = [
  [0x300, 0x36f],
  [0x1ab0, 0x1aff],
  [0x1dc0, 0x1dff],
  [0x20d0, 0x20ff],
  [0x3099, 0x309a],
  [0xff9e, 0xff9f],
  [0xfe00, 0xfe0f],
  [0xfe20, 0xfe2f],
  [0xe0100, 0xe01ef],
  [0x1f3fb, 0x1f3ff],
  [0xe0020, 0xe007f],
]
const REGIONAL_INDICATORS: Ranges = [[0x1f1e6, 0x1f1ff]]
const ZERO_WIDTH_JOINER = 0x200d

const isIn = (ranges: Ranges, character: string | undefined) => {
  const point = character?.codePointAt(0)
  return point !== undefined && ranges.some(([first, last]) => point >= first && point <= last)
}

/** Returns the first visible character (grapheme) of a name, in upper case. */
export function firstGrapheme(text: string | null | undefined): string | null {
  const characters = [...(text ?? '').trim()]
  const start = characters.findIndex((character) => !isIn(INVISIBLE, character))
  if (start < 0) return null

  let end = start + 1
  if (isIn(REGIONAL_INDICATORS, characters[start]) && isIn(REGIONAL_INDICATORS, characters[end]))
    end++
  while (end < characters.length) {
    if (isIn(COMBINING, characters[end])) end += 1
    else if (characters[end]!.codePointAt(0) === ZERO_WIDTH_JOINER) end += 2
    else break
  }
  const grapheme = characters.slice(start, end).join('')
  const capital = grapheme.toUpperCase()
  return [...capital].length === [...grapheme].length ? capital : grapheme
}
