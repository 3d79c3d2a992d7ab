/*
 * Recognises the ids of palette tools and words their names and sizes for display. An id is looked
 * up among cabinets, parts, furniture and special tools; whatever is in none of them gives an
 * empty text instead of an error.
 */
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { FURNITURE_TYPES, furnTypeOfTool } from '@/lib/cabinet/model/furnitureTypes'
import { own } from '@/lib/cabinet/model/ownKeys'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'

/** Editing tools of the palette that are not items. */
export const SPECIAL_TOOLS = { shelf: '層板', erase: '拆除', paint: '上色' } as const

export const isTool = (value: unknown): value is string =>
  own(CABINET_TYPES, value) ||
  own(PART_TYPES, value) ||
  own(SPECIAL_TOOLS, value) ||
  furnTypeOfTool(value) !== null

/**
 * Only cabinets carry their size in the name, as in 單格方櫃（1×1 格）; for the others, sizeText() has to
 * be asked separately.
 */
export function toolName(value: unknown): string {
  if (own(CABINET_TYPES, value)) return `${CABINET_TYPES[value].name}（${sizeText(value)}）`
  if (own(PART_TYPES, value)) return PART_TYPES[value].name
  const furniture = furnTypeOfTool(value)
  if (furniture) return FURNITURE_TYPES[furniture].name
  return own(SPECIAL_TOOLS, value) ? SPECIAL_TOOLS[value] : ''
}

/**
 * Rounding also removes floating-point noise: 0.57 * 100 is 56.99999999999999, which becomes 57.
 */
const wholeCm = (metres: number) => Math.round(metres * 100)
/**
 * Keeps one decimal for small parts: 0.121 gives 121 / 10 = 12.1.
 */
const tenthCm = (metres: number) => Math.round(metres * 1000) / 10

export function sizeText(value: unknown): string {
  if (own(CABINET_TYPES, value)) {
    const { w, h } = CABINET_TYPES[value]
    return `${w}×${h} 格`
  }
  const furniture = furnTypeOfTool(value)
  if (furniture) {
    const { custom, range, kind, round, w, d, h } = FURNITURE_TYPES[furniture]
    if (custom && range) return `上傳圖片・長邊 ${wholeCm(range[0])}–${wholeCm(range[1])} cm`
    if (kind === 'wall') return `${wholeCm(w)}×${wholeCm(h)} cm（掛牆）`
    // A diameter needs equal sides; a round item with different ones shows both.
    return round && w === d ? `直徑 ${wholeCm(w)} cm` : `${wholeCm(w)}×${wholeCm(d)} cm`
  }
  if (own(PART_TYPES, value)) {
    const { round, w, d, h } = PART_TYPES[value]
    return round && w === d
      ? `直徑 ${tenthCm(w)}、高 ${tenthCm(h)} cm`
      : `${tenthCm(w)}×${tenthCm(d)}×${tenthCm(h)} cm`
  }
  return ''
}
