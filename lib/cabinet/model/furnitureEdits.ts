/*
 * Changes furniture that is already in a layout: turning, resizing, swapping pictures, removing,
 * and replacing the whole set. Changes of size and picture build a full candidate, have it
 * normalised and checked, and only then write it into the item, so a refused edit leaves the item
 * alone. Turning is handed to moveFurniture, and whole sets go through placeFurniture one record
 * at a time. Functions that read room measurements enter the layout's room beforehand, since those
 * measurements belong to the current room.
 */
import { boxesHit } from '@/lib/cabinet/model/boxes'
import { cabinetWorldBox } from '@/lib/cabinet/model/cabinetGeometry'
import { cabWall, enterRoom, ROOM_BOX, roomDef, wallSpan } from '@/lib/cabinet/model/currentRoom'
import {
  customSize,
  customSizeForAspect,
  furnitureBox,
  furnitureFootprint,
  furnitureOf,
  getFurniture,
  riders,
} from '@/lib/cabinet/model/furnitureGeometry'
import {
  canPlaceFurniture,
  isAssetId,
  moveFurniture,
  normFurniture,
  placeFurniture,
} from '@/lib/cabinet/model/furniturePlacement'
import { FURN_ROT_STEP, FURNITURE_TYPES } from '@/lib/cabinet/model/furnitureTypes'
import {
  refuse,
  type CabinetLayout,
  type FurnitureFields,
  type LayoutFurniture,
  type Outcome,
} from '@/lib/cabinet/model/layout'
import { clamp, isNum } from '@/lib/cabinet/model/numbers'
import { isRecord } from '@/lib/cabinet/model/ownKeys'

type FurnitureOutcome = Outcome<{ furniture: LayoutFurniture }>

const MISSING = '找不到家具'

/**
 * Turns an item by a number of steps, negative ones backwards. Wall items and round ones are
 * refused.
 */
export function rotateFurniture(
  layout: CabinetLayout,
  id: unknown,
  steps: number,
): FurnitureOutcome {
  const item = getFurniture(layout, id)
  if (!item) return refuse(MISSING)
  const { kind, round } = FURNITURE_TYPES[item.type]
  if (kind === 'wall' || round) return refuse('這件家具不能旋轉')
  return moveFurniture(layout, id, { rot: (item.rot ?? 0) + steps * FURN_ROT_STEP })
}

/** Applies changed fields to an item, if it still fits. */
function replace(
  layout: CabinetLayout,
  item: LayoutFurniture,
  candidate: FurnitureFields | null,
): FurnitureOutcome {
  if (!candidate) return refuse('尺寸無效')
  // The item's own id goes along so that its present place doesn't count as taken.
  const verdict = canPlaceFurniture(layout, candidate, item.id)
  if (verdict !== true) return refuse(verdict)
  // Writing into the existing object keeps its id and its position in the list.
  Object.assign(item, candidate)
  return { ok: true, furniture: item }
}

/** The distance that a resized item keeps from walls, in metres. */
const GAP = 0.005

/** Resizes a picture item around its middle, and moves it inwards if it would reach past its wall. */
function resizedOnWall(item: LayoutFurniture, w: number, h: number) {
  const { halfW, height } = wallSpan(item.wall)
  // An item's y is its lower edge, so the middle is worked out first and half the new height is
  // taken off again after clamping.
  const middle = (item.y ?? 0) + (item.h ?? 0) / 2
  return normFurniture(item.type, {
    ...item,
    x: clamp(item.x, -halfW + w / 2 + GAP, halfW - w / 2 - GAP),
    y: clamp(middle, h / 2 + GAP, height - h / 2 - GAP) - h / 2,
    w,
    h,
  })
}

function resizedOnFloor(item: LayoutFurniture, w: number, d: number) {
  // The footprint is that of the new size after rotation: a 2 by 1 m rug turned by 90 degrees
  // needs 0.5 m either side in x and 1 m in z.
  const { hw, hd } = furnitureFootprint({ ...item, w, d }, item.rot ?? 0)
  const { mezz } = roomDef()
  const area =
    item.level === 1 && mezz
      ? mezz
      : { x0: ROOM_BOX.xL, x1: ROOM_BOX.xR, z0: 0, z1: ROOM_BOX.depth }
  return normFurniture(item.type, {
    ...item,
    x: clamp(item.x, area.x0 + hw + GAP, area.x1 - hw - GAP),
    z: clamp(item.z ?? 0, area.z0 + hd + GAP, area.z1 - hd - GAP),
    w,
    d,
  })
}

/**
 * The longest side of a size record, or the value itself if it is no record. Sides that aren't
 * numbers count as 0, so an empty record ends up refused as not positive.
 */
const longSide = (size: unknown): unknown =>
  isRecord(size)
    ? Math.max(...[size.w, size.h, size.d].map((side) => (isNum(side) ? side : 0)))
    : size

/** Gives a picture item a new long side, keeping its shape. */
export function resizeFurniture(
  layout: CabinetLayout,
  id: unknown,
  size: unknown,
): FurnitureOutcome {
  const item = getFurniture(layout, id)
  if (!item) return refuse(MISSING)
  const { custom, kind } = FURNITURE_TYPES[item.type]
  if (!custom) return refuse('這件家具不能調大小')
  const long = longSide(size)
  if (!isNum(long) || long <= 0) return refuse('尺寸必須是正數')
  // Needed before resizedOnWall and resizedOnFloor, which read the current room's spans.
  enterRoom(layout)
  const hung = kind === 'wall'
  const w = item.w ?? 0
  const other = (hung ? item.h : item.d) ?? 0
  // One factor for both sides keeps the shape: 0.3 by 0.6 with a new long side of 1.2 gives a
  // factor of 2, so 0.6 by 1.2. customSize then holds the result within the type's range.
  const scale = long / Math.max(w, other)
  const sides = customSize(item.type, w * scale, other * scale)
  return replace(layout, item, (hung ? resizedOnWall : resizedOnFloor)(item, ...sides))
}

/** Changes an item's picture, and its proportions to those of the picture. */
export function setFurnitureAsset(
  layout: CabinetLayout,
  id: unknown,
  asset: unknown,
  aspect?: unknown,
): FurnitureOutcome {
  const item = getFurniture(layout, id)
  if (!item) return refuse(MISSING)
  const { custom, kind } = FURNITURE_TYPES[item.type]
  if (!custom) return refuse('這件家具不能換圖片')
  if (!isAssetId(asset)) return refuse('圖片無效')
  enterRoom(layout)
  // The long side is kept across the change. If a side is missing, the maximum is NaN, and
  // customSize falls back to a square of the type's default size.
  const long = Math.max(item.w ?? NaN, (kind === 'wall' ? item.h : item.d) ?? NaN)
  const [w, other] = customSizeForAspect(item.type, aspect, long)
  const sides = kind === 'wall' ? { w, h: other } : { w, d: other }
  // Unlike a resize, this doesn't shift the item inwards, so a picture near the edge of its wall
  // can be refused for its new proportions.
  return replace(layout, item, normFurniture(item.type, { ...item, asset, ...sides }))
}

/** Removes an item and what stands on it. */
export function removeFurniture(
  layout: CabinetLayout,
  id: unknown,
): Outcome<{ furniture: LayoutFurniture; removed: number }> {
  const furniture = getFurniture(layout, id)
  if (!furniture) return refuse(MISSING)
  const hosts = FURNITURE_TYPES[furniture.type].top !== undefined
  // Riders are looked up while the host is still in the list; afterwards they could no longer be
  // matched to it.
  const gone = [furniture, ...(hosts ? riders(layout, furniture) : [])]
  layout.furniture = furnitureOf(layout).filter((item) => !gone.includes(item))
  return { ok: true, furniture, removed: gone.length }
}

/**
 * Places records in order and returns the items that fit. Earlier records win a contested spot,
 * and a lamp needs its table placed before it.
 */
const placeAll = (layout: CabinetLayout, records: readonly unknown[]) =>
  records.flatMap((record) => {
    const result = isRecord(record) && placeFurniture(layout, record.type, record)
    return result && result.ok ? [result.furniture] : []
  })

/** Replaces all furniture. Returns how many of the records could be placed. */
export function setFurniture(layout: CabinetLayout, records: readonly unknown[]): number {
  enterRoom(layout)
  // Emptied first, so that the old furniture can't block the new.
  layout.furniture = []
  return placeAll(layout, records).length
}

/** The cabinets that some furniture would run into. */
export function furnitureCabinetConflicts(layout: CabinetLayout, records: readonly unknown[]) {
  enterRoom(layout)
  // The scratch copy has its own empty lists: cabinets can't cause a record to be refused here,
  // and the real layout gains no furniture.
  const scratch: CabinetLayout = { ...layout, cabinets: [], furniture: [] }
  // Records that don't fit the room or each other yield no box, and so cause no conflict. The
  // boxes are taken from the scratch layout because a top item finds its host there.
  const boxes = placeAll(scratch, records)
    .filter(({ type }) => FURNITURE_TYPES[type].kind !== 'rug')
    .map((item) => furnitureBox(scratch, item))
  return layout.cabinets
    .filter((cabinet) => {
      const box = cabinetWorldBox(layout, cabinet)
      return boxes.some((other) => boxesHit(other, box))
    })
    .map((cabinet) => ({ wall: cabWall(cabinet), id: cabinet.id }))
}
