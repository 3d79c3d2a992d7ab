import type { Box } from '@/lib/cabinet/model/boxes'
import { roomDef } from '@/lib/cabinet/model/currentRoom'
import { turnedHalves, type FloorRect } from '@/lib/cabinet/model/floorPlan'
import {
  CUSTOM_MIN_SHORT,
  FURNITURE_TYPES,
  type FurnitureType,
  type FurnitureTypeId,
} from '@/lib/cabinet/model/furnitureTypes'
import type { CabinetLayout, FurnitureFields, LayoutFurniture } from '@/lib/cabinet/model/layout'
import { clamp, isNum, overlap, r3 } from '@/lib/cabinet/model/numbers'
import { own } from '@/lib/cabinet/model/ownKeys'
import { wallBoxToWorld } from '@/lib/cabinet/model/wallFrames'

/** An item, also before it has an id. */
type Item = FurnitureFields & { id?: string }

export const furnitureOf = (layout: CabinetLayout): LayoutFurniture[] => layout.furniture ?? []

export const getFurniture = (layout: CabinetLayout, id: unknown): LayoutFurniture | null =>
  furnitureOf(layout).find((item) => item.id === id) ?? null

export const furnitureType = (item?: { type?: unknown } | null): FurnitureType | null =>
  own(FURNITURE_TYPES, item?.type) ? FURNITURE_TYPES[item.type] : null

export const isFloorish = (kind: FurnitureType['kind']) => kind !== 'wall'

/** Both sides of a picture item, scaled together until the long one is in range. */
export function customSize(type: FurnitureTypeId, a?: unknown, b?: unknown): [number, number] {
  const { range, defaultLong = 0 } = FURNITURE_TYPES[type]
  if (!range || !isNum(a) || !isNum(b) || a <= 0 || b <= 0) return [defaultLong, defaultLong]
  const long = Math.max(a, b)
  const scale = clamp(long, range[0], range[1]) / long
  // Too small to be scaled up: the sides would be infinite, which no stored layout can hold.
  if (!isNum(scale)) return [defaultLong, defaultLong]
  const side = (length: number) => r3(Math.max(CUSTOM_MIN_SHORT, length * scale))
  return [side(a), side(b)]
}

/** The sides of a picture item for a picture's aspect ratio (width / height). */
export function customSizeForAspect(
  type: FurnitureTypeId,
  aspect: unknown,
  long: number | undefined = FURNITURE_TYPES[type].defaultLong,
): [number, number] {
  const side = long ?? 0
  const ratio = isNum(aspect) && aspect > 0 ? aspect : 1
  return ratio >= 1 ? customSize(type, side, side / ratio) : customSize(type, side * ratio, side)
}

/** Width, depth and height of an item, or of a type at its own size. */
export function furnDims(item: FurnitureTypeId | Item): { w: number; d: number; h: number } {
  const { w, d, h, custom, kind } = FURNITURE_TYPES[typeof item === 'string' ? item : item.type]
  if (!custom || typeof item === 'string') return { w, d, h }
  const sized = (value: unknown, usual: number) => (isNum(value) ? value : usual)
  return kind === 'wall'
    ? { w: sized(item.w, w), d, h: sized(item.h, h) }
    : { w: sized(item.w, w), d: sized(item.d, d), h }
}

/** Half the width and depth of an item's bounding box on the floor, after a rotation by `rot`. */
export function furnitureFootprint(item: FurnitureTypeId | Item, rot = 0) {
  const { round } = FURNITURE_TYPES[typeof item === 'string' ? item : item.type]
  return turnedHalves(furnDims(item), round ? 0 : rot)
}

export function footRect(item: Item): FloorRect {
  const { hw, hd } = furnitureFootprint(item, item.rot ?? 0)
  const z = item.z ?? 0
  return { x0: item.x - hw, x1: item.x + hw, z0: z - hd, z1: z + hd }
}

export const storeyOf = (item: { level?: number }): 0 | 1 => (item.level === 1 ? 1 : 0)

export const rectHit = (a: FloorRect, b: FloorRect) =>
  overlap(a.x0, a.x1, b.x0, b.x1) && overlap(a.z0, a.z1, b.z0, b.z1)

export const rectInside = (a: FloorRect, b: FloorRect, slack = 1e-4) =>
  a.x0 >= b.x0 - slack && a.x1 <= b.x1 + slack && a.z0 >= b.z0 - slack && a.z1 <= b.z1 + slack

/** The first of `items` that carries the given top item. */
export function hostAmong(items: readonly LayoutFurniture[], item: Item): LayoutFurniture | null {
  const foot = footRect(item)
  const carries = (other: LayoutFurniture) => {
    const type = furnitureType(other)
    return (
      other !== item &&
      other.id !== item.id &&
      type?.kind === 'floor' &&
      type.top !== undefined &&
      storeyOf(other) === storeyOf(item) &&
      rectInside(foot, footRect(other))
    )
  }
  return items.find(carries) ?? null
}

export const furnitureHost = (
  layout: CabinetLayout,
  item: Item,
  ignoreId: string | null = null,
): LayoutFurniture | null =>
  hostAmong(
    furnitureOf(layout).filter(({ id }) => id !== ignoreId),
    item,
  )

/** The top items that stand on an item. */
export const riders = (layout: CabinetLayout, host: LayoutFurniture): LayoutFurniture[] =>
  furnitureOf(layout).filter(
    (item) => furnitureType(item)?.kind === 'top' && furnitureHost(layout, item) === host,
  )

/** An item's bounding box. A top item stands on its host, which must be one of `items`. */
export function boxAmong(items: readonly LayoutFurniture[], item: Item): Box {
  const { w, d, h } = furnDims(item)
  const { kind } = FURNITURE_TYPES[item.type]
  if (kind === 'wall') {
    const y = item.y ?? 0
    const flat = { x0: item.x - w / 2, x1: item.x + w / 2, y0: y, y1: y + h, z0: 0, z1: d }
    return wallBoxToWorld(item.wall ?? '', flat)
  }
  const host = kind === 'top' ? hostAmong(items, item) : null
  const floor = storeyOf(item) === 1 ? (roomDef().mezz?.y1 ?? 0) : 0
  const y0 = floor + (furnitureType(host)?.top ?? 0)
  return { ...footRect(item), y0, y1: y0 + h }
}

export const furnitureBox = (layout: CabinetLayout, item: Item): Box =>
  boxAmong(furnitureOf(layout), item)
