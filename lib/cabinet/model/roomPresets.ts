/*
 * Holds the table of room presets and turns an unknown room choice into a valid RoomSpec. roomSpec
 * checks the type against the table, then snapDim moves each size onto a grid that starts at the
 * preset's own size and stays inside RECT_LIMITS. dimChoices lists that same grid, as both take
 * its ends from stepRange. isDefaultSpec and specKey compare exact numbers, so give them specs
 * that have been through roomSpec.
 */
import { isNum, r4 } from '@/lib/cabinet/model/numbers'
import { isRecord, own } from '@/lib/cabinet/model/ownKeys'

export interface PresetOpening {
  /**
   * Must equal the id of a wall in the finished room, or deriveRules finds no wall for the
   * opening. The loft therefore uses back_lo, because its back wall is split into a lower and an
   * upper part.
   */
  wall: string
  kind: 'window' | 'glass' | 'door' | 'slider'
  /**
   * placeOpening narrows this on a short wall, so that 0.1 m stays free at both ends.
   */
  w: number
  y0: number
  /**
   * cutOpening lowers the top edge where needed, to 0.2 m under the ceiling for windows and glass
   * and 0.3 m for doors. A window top of 2.26 becomes 2.1 under a ceiling of 2.3.
   */
  y1: number
  /** Where `off` counts from: the wall's start, its end or its middle. */
  at: 'start' | 'end' | 'center'
  /**
   * From the start or end this is the gap to the opening's nearer edge; from the middle it shifts
   * the opening, with positive values towards the wall's end. On a 4 m wall, a 0.9 door with `end`
   * and 0.38 starts at 4 - 0.38 - 0.9 = 2.72.
   */
  off: number
  /** A vertical bar, as a fraction of the width from the start edge. */
  mullion?: number
}

/**
 * Lengths are in metres. On the floor plan x is centred on the front wall and z grows from 0 at
 * that wall into the room, so a room 4.8 wide spans x from -2.4 to 2.4.
 */
export interface RoomPreset {
  name: string
  /** A: resizable rectangles; B: fixed plans with columns or inner corners; C: shaped ceilings. */
  cat: 'A' | 'B' | 'C'
  /** Width, depth and height can be chosen. */
  rect?: true
  w: number
  /**
   * Not always the far edge of the outline: the alcove room has 4.5 here while its `poly` reaches
   * 5.
   */
  d: number
  h: number
  note: string
  openings: readonly PresetOpening[]
  /**
   * Corners as [x, z]. Each edge runs to the next corner and the last one closes the outline, so
   * `ids` needs as many entries as there are corners. Keep the direction of travel: mkWall takes a
   * normal from the wall's direction, and from (-2, 0) to (2, 0) it points towards positive z,
   * into the room.
   */
  poly?: readonly (readonly [number, number])[]
  /** One wall id per edge of `poly`. */
  ids?: readonly string[]
  columns?: readonly { x0: number; x1: number; z0: number; z1: number }[]
  beams?: readonly { x0: number; x1: number; z0: number; z1: number; drop: number }[]
  roof?: { eave: number }
  /**
   * In the loft, a clear height of 2.4 and a slab of 0.2 put the upper floor at 2.6, which leaves
   * 2.0 up to the ceiling at 4.6.
   */
  mezz?: {
    z0: number
    under: number
    thick: number
    ladder: { x0: number; x1: number; run: number }
  }
  /** Fixed wall names in place of the generated ones. */
  names?: Readonly<Record<string, string>>
}

const PRESETS = {
  standard: {
    name: '標準臥室',
    cat: 'A',
    rect: true,
    w: 4.8,
    d: 4,
    h: 2.5,
    note: '現行房間：窗在窗牆、門在右牆',
    openings: [
      {
        wall: 'front',
        kind: 'window',
        w: 1.9,
        y0: 0.86,
        y1: 2.26,
        at: 'start',
        off: 0.45,
        mullion: 1.23 / 1.9,
      },
      { wall: 'right', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'end', off: 0.38 },
    ],
  },
  mini: {
    name: '迷你套房',
    cat: 'A',
    rect: true,
    w: 3,
    d: 3.3,
    h: 2.5,
    note: '空間緊湊',
    openings: [
      { wall: 'front', kind: 'window', w: 1.2, y0: 1, y1: 2.2, at: 'center', off: 0 },
      { wall: 'right', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'end', off: 0.3 },
    ],
  },
  study: {
    name: '方正書房',
    cat: 'A',
    rect: true,
    w: 3.6,
    d: 3.6,
    h: 2.5,
    note: '四面等長，門在對牆靠角',
    openings: [
      { wall: 'front', kind: 'window', w: 1.5, y0: 0.9, y1: 2.1, at: 'center', off: 0 },
      { wall: 'back', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'start', off: 0.3 },
    ],
  },
  long: {
    name: '長條房',
    cat: 'A',
    rect: true,
    w: 2.6,
    d: 5.4,
    h: 2.5,
    note: '兩面長牆完整，像展示走廊',
    openings: [
      { wall: 'front', kind: 'window', w: 1.2, y0: 1, y1: 2.2, at: 'center', off: 0 },
      { wall: 'back', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'center', off: 0 },
    ],
  },
  vault: {
    name: '無窗收藏室',
    cat: 'A',
    rect: true,
    w: 3.6,
    d: 4.6,
    h: 2.5,
    note: '沒有窗，靠燈光照明、不怕日曬',
    openings: [{ wall: 'back', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'start', off: 0.35 }],
  },
  balcony: {
    name: '陽台門套房',
    cat: 'A',
    rect: true,
    w: 4.8,
    d: 4,
    h: 2.6,
    note: '窗牆是整面落地窗',
    openings: [
      { wall: 'front', kind: 'glass', w: 2.4, y0: 0, y1: 2.2, at: 'center', off: 0 },
      { wall: 'left', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'start', off: 0.38 },
    ],
  },
  crossvent: {
    name: '對窗通風房',
    cat: 'A',
    rect: true,
    w: 4.2,
    d: 4.2,
    h: 2.5,
    note: '左右牆各一扇窗',
    openings: [
      { wall: 'left', kind: 'window', w: 1.2, y0: 1, y1: 2.2, at: 'center', off: 0 },
      { wall: 'right', kind: 'window', w: 1.2, y0: 1, y1: 2.2, at: 'center', off: 0 },
      { wall: 'front', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'start', off: 0.35 },
    ],
  },
  hall: {
    name: '大客廳展示廳',
    cat: 'A',
    rect: true,
    w: 5.5,
    d: 7,
    h: 2.8,
    note: '落地門＋兩扇窗、雙拉門',
    openings: [
      { wall: 'front', kind: 'glass', w: 1.8, y0: 0, y1: 2.3, at: 'center', off: 0 },
      {
        wall: 'left',
        kind: 'window',
        w: 1.5,
        y0: 0.9,
        y1: 2.3,
        at: 'start',
        off: 1.2,
        mullion: 0.5,
      },
      { wall: 'left', kind: 'window', w: 1.5, y0: 0.9, y1: 2.3, at: 'end', off: 1.2, mullion: 0.5 },
      { wall: 'back', kind: 'slider', w: 1.6, y0: 0, y1: 2.1, at: 'center', off: 0 },
    ],
  },
  pillar: {
    name: '柱樑房',
    cat: 'B',
    w: 4.8,
    d: 4,
    h: 2.5,
    note: '左後角一根柱、後牆上方一道樑',
    openings: [
      {
        wall: 'front',
        kind: 'window',
        w: 1.9,
        y0: 0.86,
        y1: 2.26,
        at: 'start',
        off: 0.45,
        mullion: 1.23 / 1.9,
      },
      { wall: 'right', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'end', off: 0.38 },
    ],
    columns: [{ x0: -2.4, x1: -2, z0: 3.6, z1: 4 }],
    beams: [{ x0: -2, x1: 2.4, z0: 3.65, z1: 4, drop: 0.35 }],
  },
  alcove: {
    name: '凹間房',
    cat: 'B',
    w: 4,
    d: 4.5,
    h: 2.5,
    note: '後牆有寬 1.6、深 0.5 的凹間，三面都能放櫃',
    openings: [
      { wall: 'front', kind: 'window', w: 1.5, y0: 0.9, y1: 2.1, at: 'center', off: 0 },
      { wall: 'right', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'end', off: 0.38 },
    ],
    poly: [
      [-2, 0],
      [2, 0],
      [2, 4.5],
      [0.8, 4.5],
      [0.8, 5],
      [-0.8, 5],
      [-0.8, 4.5],
      [-2, 4.5],
    ],
    ids: ['front', 'right', 'back_r', 'alcove_r', 'alcove', 'alcove_l', 'back_l', 'left'],
  },
  lshape: {
    name: 'L 型房',
    cat: 'B',
    w: 5,
    d: 6,
    h: 2.5,
    note: '整體 5.0×6.0，右後缺角 2.0×3.0（6 段牆）',
    openings: [
      { wall: 'front', kind: 'window', w: 1.5, y0: 0.9, y1: 2.1, at: 'start', off: 0.75 },
      { wall: 'right', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'center', off: 0 },
    ],
    poly: [
      [-2.5, 0],
      [2.5, 0],
      [2.5, 3],
      [0.5, 3],
      [0.5, 6],
      [-2.5, 6],
    ],
    ids: ['front', 'right', 'notch_a', 'notch_b', 'back', 'left'],
  },
  attic: {
    name: '斜屋頂閣樓',
    cat: 'C',
    w: 4.5,
    d: 5,
    h: 3,
    note: '兩側矮牆 1.3 m、屋脊 3.0 m；窗在前山牆、門在後山牆（坪數以地板面積計）',
    openings: [
      { wall: 'front', kind: 'window', w: 1, y0: 0.9, y1: 2, at: 'center', off: 0 },
      { wall: 'back', kind: 'door', w: 0.85, y0: 0, y1: 2, at: 'start', off: 2.53 },
    ],
    roof: { eave: 1.3 },
    names: { front: '窗山牆', right: '右矮牆', back: '門山牆', left: '左矮牆' },
  },
  loft: {
    name: '挑高夾層',
    cat: 'C',
    w: 4.2,
    d: 5,
    h: 4.6,
    note: '前半挑高 4.6 m；後半夾層（下層淨高 2.4、上層約 2.0）；窗在挑高的窗牆、門在夾層下的後牆、直梯在右前方',
    openings: [
      { wall: 'front', kind: 'window', w: 2, y0: 0.9, y1: 3.7, at: 'center', off: 0 },
      { wall: 'back_lo', kind: 'door', w: 0.9, y0: 0, y1: 2.02, at: 'end', off: 0.38 },
    ],
    mezz: { z0: 2.6, under: 2.4, thick: 0.2, ladder: { x0: 0.95, x1: 1.5, run: 0.95 } },
    names: {
      front: '窗牆（挑高）',
      right_hi: '右牆・挑高',
      right_lo: '右牆・下層',
      back_lo: '後牆・下層',
      left_lo: '左牆・下層',
      left_hi: '左牆・挑高',
      left_up: '左牆・夾層',
      back_up: '後牆・夾層',
      right_up: '右牆・夾層',
    },
  },
} as const satisfies Record<string, RoomPreset>

/**
 * `satisfies` checks the entries without widening the keys, so a new preset extends this union by
 * itself.
 */
export type RoomTypeId = keyof typeof PRESETS

/**
 * The same object under the wider type, so optional fields such as `rect` can be read on any
 * preset without narrowing.
 */
export const ROOM_TYPES: Readonly<Record<RoomTypeId, RoomPreset>> = PRESETS

export const ROOM_TYPE_IDS = Object.keys(PRESETS) as RoomTypeId[]

/**
 * Must name a resizable preset, because isDefaultSpec compares all three sizes and roomSpec drops
 * the sizes of fixed ones.
 */
export const DEFAULT_ROOM = 'standard'

/** A layout's room choice; the sizes are there exactly when the preset is resizable. */
export interface RoomSpec {
  type: RoomTypeId
  w?: number
  d?: number
  h?: number
}

/** Step of a resizable room's sizes. */
export const ROOM_STEP = 0.2

/**
 * Both ends are included, but a preset's grid may miss them. The hall starts from a width of 5.5,
 * so its widths run from 2.5 to 7.1.
 */
export const RECT_LIMITS = { w: [2.4, 7.2], d: [2.4, 7.2], h: [2.3, 3.1] } as const

export type RoomDimension = keyof typeof RECT_LIMITS

/** Square metres in one ping, the Taiwanese unit for floor areas. */
export const PING = 3.305785

export const isRoomType = (value: unknown): value is RoomTypeId => own(ROOM_TYPES, value)

/** The first and last step within the limits, counted from the preset's own size. */
function stepRange(base: number, key: RoomDimension): [number, number] {
  const [low, high] = RECT_LIMITS[key]
  // The 1e-9 keeps a step that lies exactly on a limit when the division is off by rounding noise.
  return [Math.ceil((low - base) / ROOM_STEP - 1e-9), Math.floor((high - base) / ROOM_STEP + 1e-9)]
}

function snapDim(type: RoomTypeId, key: RoomDimension, value: unknown): number {
  const preset = ROOM_TYPES[type]
  const base = preset[key]
  // Fixed presets ignore the value, and a missing or non-numeric size falls back to the preset's
  // own.
  if (!preset.rect || !isNum(value)) return base
  const [low, high] = RECT_LIMITS[key]
  const [first, last] = stepRange(base, key)
  // The step is clamped again below because a limit may lie between two steps. For the hall, a
  // width of 9 is cut to 7.2, which is 8.5 steps and rounds to 9; the last step is 8, so the
  // result is 7.1.
  const step = Math.round((Math.min(high, Math.max(low, value)) - base) / ROOM_STEP)
  return r4(base + Math.min(last, Math.max(first, step)) * ROOM_STEP)
}

/** A room choice with valid sizes. Without input, the default room; null for an unknown preset. */
export function roomSpec(input?: null): RoomSpec
export function roomSpec(input: unknown): RoomSpec | null
export function roomSpec(input?: unknown): RoomSpec | null {
  // Null counts as no input. The default choice has no sizes, so snapDim fills in 4.8, 4 and 2.5.
  const choice = input ?? { type: DEFAULT_ROOM }
  if (!isRecord(choice) || !isRoomType(choice.type)) return null
  const type = choice.type
  // Dropping sizes here gives every choice of a fixed preset the same key.
  if (!ROOM_TYPES[type].rect) return { type }
  return {
    type,
    w: snapDim(type, 'w', choice.w),
    d: snapDim(type, 'd', choice.d),
    h: snapDim(type, 'h', choice.h),
  }
}

/**
 * A missing spec counts as the default room, but a standard spec without its sizes does not.
 */
export function isDefaultSpec(spec?: RoomSpec | null): boolean {
  const { w, d, h } = ROOM_TYPES[DEFAULT_ROOM]
  return !spec || (spec.type === DEFAULT_ROOM && spec.w === w && spec.d === d && spec.h === h)
}

/** A key for a normalised choice. Two choices have the same key only if they are the same room. */
export const specKey = (spec?: RoomSpec | null): string =>
  !spec || isDefaultSpec(spec)
    ? DEFAULT_ROOM
    : JSON.stringify([spec.type, spec.w ?? null, spec.d ?? null, spec.h ?? null])

/** The values that can be chosen for a room's width, depth or height, in ascending order. */
export function dimChoices(type: unknown, key: RoomDimension): number[] {
  // An unknown type still yields one entry, so the list is never empty.
  if (!isRoomType(type)) return [0]
  const preset = ROOM_TYPES[type]
  const base = preset[key]
  if (!preset.rect) return [base]
  const [first, last] = stepRange(base, key)
  // Counting in whole steps avoids adding up rounding errors. The standard width runs from step
  // -12 to 12, which makes 25 values from 2.4 to 7.2.
  return Array.from({ length: last - first + 1 }, (_, i) => r4(base + (first + i) * ROOM_STEP))
}
