/*
 * Computes shelf heights inside a cabinet and adds new shelves. A shelf is stored only as a whole
 * level, with its board centred on level * LEVEL, and surface 0 stands for the interior's floor.
 * placeShelf lets canPlaceShelf decide first and changes the layout only after a true verdict.
 */
import type { Box } from '@/lib/cabinet/model/boxes'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { LEVEL, SHELF } from '@/lib/cabinet/model/grid'
import {
  cabinetInner,
  getCabinet,
  refuse,
  type CabinetLayout,
  type LayoutCabinet,
  type Outcome,
  type Verdict,
} from '@/lib/cabinet/model/layout'

type OfType = Pick<LayoutCabinet, 'type'>
type WithShelves = Pick<LayoutCabinet, 'type' | 'shelves'>

const HALF_BOARD = SHELF.thickness / 2

/** The levels at which a cabinet may have a shelf. */
export function levelRange(cabinet: OfType) {
  // The lower limit rounds up and the upper one down, so the whole board and its margin stay
  // inside the interior.
  const { y0, y1 } = cabinetInner(cabinet)
  return {
    min: Math.ceil((y0 + SHELF.margin + HALF_BOARD) / LEVEL - 1e-9),
    max: Math.floor((y1 - SHELF.margin - HALF_BOARD) / LEVEL + 1e-9),
  }
}

export const shelfBottom = (level: number) => level * LEVEL - HALF_BOARD

export function shelfBounds(cabinet: OfType, level: number): Box {
  const { x0, x1, z0, z1 } = cabinetInner(cabinet)
  return { x0, x1, y0: shelfBottom(level), y1: level * LEVEL + HALF_BOARD, z0, z1 }
}

/** The height of a surface: the interior's floor for 0, else the top of that level's shelf. */
export const surfaceTop = (cabinet: OfType, surface: number) =>
  surface === 0 ? cabinetInner(cabinet).y0 : surface * LEVEL + HALF_BOARD

/** The underside of what lies above a surface. */
export const ceilingAbove = (cabinet: WithShelves, surface: number) =>
  cabinet.shelves.reduce(
    (lowest, level) => (level > surface ? Math.min(lowest, shelfBottom(level)) : lowest),
    cabinet.shelves.some((level) => level > surface) ? Infinity : cabinetInner(cabinet).y1,
  )

/** The highest surface at or below a height. */
export const surfaceBelow = (cabinet: WithShelves, y: number) =>
  cabinet.shelves.reduce(
    (best, level) => (surfaceTop(cabinet, level) <= y + 1e-6 ? Math.max(best, level) : best),
    0,
  )

/**
 * A refusal is a message, which is truthy, so callers must compare the verdict with true.
 */
export function canPlaceShelf(layout: CabinetLayout, cabinetId: unknown, level: unknown): Verdict {
  const cabinet = getCabinet(layout, cabinetId)
  if (!cabinet) return '找不到櫃體'
  if (CABINET_TYPES[cabinet.type].noShelves) return '這個櫃體不能加層板'
  const { min, max } = levelRange(cabinet)
  // isLevel comes first because the level is still unknown input; 2.5 or a numeric string is
  // refused here.
  if (!isLevel(level) || level < min || level > max) return `層位超出範圍（${min}–${max}）`
  return cabinet.shelves.includes(level) ? '該層位已有層板' : true
}

const isLevel = (value: unknown): value is number => Number.isInteger(value)

export function placeShelf(
  layout: CabinetLayout,
  cabinetId: unknown,
  level: unknown,
): Outcome<{ k: number }> {
  const verdict = canPlaceShelf(layout, cabinetId, level)
  if (verdict !== true) return refuse(verdict)
  // The verdict has already proved this an integer; the conversion only satisfies the type
  // checker.
  const k = Number(level)
  getCabinet(layout, cabinetId)?.shelves.push(k)
  // Keeps levels ascending in the layout itself, which is changed in place.
  getCabinet(layout, cabinetId)?.shelves.sort((a, b) => a - b)
  return { ok: true, k }
}
