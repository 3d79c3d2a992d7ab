/*
 * Decides where furniture may stand or hang, and adds or moves it in the layout. Raw input first
 * goes through normFurniture, which returns snapped fields or null. canPlaceFurniture then chooses
 * canHang or canStand by kind and, except for rugs, finishes with canFit on whole bodies. A
 * verdict is true or a reason, which placeFurniture and moveFurniture return as a refusal. The
 * checks read a shared current room, so enterRoom has to run before them. moveFurniture must shift
 * a host before it can test its riders, and puts everything back if one fails.
 */
import { boxesHit } from '@/lib/cabinet/model/boxes'
import { cabinetWorldBox } from '@/lib/cabinet/model/cabinetGeometry'
import { hasMezz, underRoof } from '@/lib/cabinet/model/ceilings'
import {
  currentRules,
  enterRoom,
  frameOf,
  isWallId,
  ROOM_BOX,
  roomDef,
  wallSpan,
} from '@/lib/cabinet/model/currentRoom'
import { rectInPoly } from '@/lib/cabinet/model/floorPlan'
import {
  boxAmong,
  customSize,
  footRect,
  furnDims,
  furnitureOf,
  furnitureType,
  getFurniture,
  hostAmong,
  rectHit,
  rectInside,
  riders,
  storeyOf,
} from '@/lib/cabinet/model/furnitureGeometry'
import {
  FURN_ROT_STEP,
  FURNITURE_TYPES,
  type FurnitureType,
} from '@/lib/cabinet/model/furnitureTypes'
import { CELL } from '@/lib/cabinet/model/grid'
import { nextId } from '@/lib/cabinet/model/itemIds'
import {
  refuse,
  type CabinetLayout,
  type FurnitureFields,
  type LayoutFurniture,
  type Outcome,
  type Verdict,
} from '@/lib/cabinet/model/layout'
import { isNum, overlap, r4, snapTo, snapTurn } from '@/lib/cabinet/model/numbers'
import { isRecord, own, type Fields } from '@/lib/cabinet/model/ownKeys'
import type { BlockedCell } from '@/lib/cabinet/model/wallBlocks'
import { obstaclesOf } from '@/lib/cabinet/model/wallFrames'

/** Ids of the member's own pictures, which stay on the device. */
export const ASSET_RE = /^[A-Za-z0-9_-]{1,64}$/

export const isAssetId = (value: unknown): value is string =>
  typeof value === 'string' && ASSET_RE.test(value)

/**
 * Positions are rounded to this step in metres, so an x of 1.234 is kept as 1.23.
 */
const GRID = 0.01

/** The picture and size of a picture item; empty for other items. */
export function customFields(
  item: LayoutFurniture,
): Pick<LayoutFurniture, 'asset' | 'w' | 'h' | 'd'> {
  const { custom, kind } = FURNITURE_TYPES[item.type]
  if (!custom) return {}
  const { asset, w, h, d } = item
  // Only the two sides that a picture can shape are kept: width and height on a wall, width and
  // depth on the floor. The third dimension stays with the type.
  return kind === 'wall' ? { asset, w, h } : { asset, w, d }
}

/** Snaps an item to the grid and to a valid size and rotation; null if its fields are invalid. */
export function normFurniture(type: unknown, raw: unknown = {}): FurnitureFields | null {
  if (!own(FURNITURE_TYPES, type) || !isRecord(raw)) return null
  const { custom, kind, round } = FURNITURE_TYPES[type]
  const { asset, x } = raw
  // A picture item without a valid asset id is refused here, before its size is looked at, so a
  // custom item that gets through has a picture.
  if ((custom && !isAssetId(asset)) || !isNum(x)) return null
  const picture = custom && isAssetId(asset) ? { asset } : null
  if (kind === 'wall') {
    const { wall, y } = raw
    if (!isWallId(wall) || !isNum(y)) return null
    const hung = { type, wall, x: snapTo(x, GRID), y: snapTo(y, GRID) }
    if (!picture) return hung
    const [w, h] = customSize(type, raw.w, raw.h)
    return { ...hung, ...picture, w, h }
  }
  const { z, rot, level } = raw
  // A missing level and 0 both mean the ground floor, and 1 counts only if the current room has a
  // mezzanine. Other values, null included, make the whole item invalid.
  const storey = level === undefined || level === 0 || (level === 1 && hasMezz())
  if (!isNum(z) || !storey) return null
  // Ground items get no level key, even when 0 was passed in. Round items, and those whose rot is
  // not a number, get a rotation of 0.
  const standing = {
    type,
    x: snapTo(x, GRID),
    z: snapTo(z, GRID),
    rot: isNum(rot) && !round ? snapTurn(rot, FURN_ROT_STEP) : 0,
    ...(level === 1 && { level }),
  }
  if (!picture) return standing
  const [w, d] = customSize(type, raw.w, raw.d)
  return { ...standing, ...picture, w, d }
}

/** Whether a wall item covers some blocked cells. */
export function hangsOver(item: FurnitureFields, block: BlockedCell): boolean {
  const { w, h } = furnDims(item)
  // An item's x is measured from the middle of the wall, but cells are counted from its edge, so
  // half the wall's width is subtracted. On a wall of 10 columns half is 2 m, and a block with c0
  // 3 and c1 5 spans -0.8 to 0.
  const half = (frameOf(item.wall).cols * CELL) / 2
  const y = item.y ?? 0
  return (
    overlap(item.x - w / 2, item.x + w / 2, block.c0 * CELL - half, block.c1 * CELL - half) &&
    overlap(y, y + h, block.r0 * CELL, block.r1 * CELL)
  )
}

function canHang(layout: CabinetLayout, item: FurnitureFields, type: FurnitureType): Verdict {
  const { wall, x, y } = item
  if (!isWallId(wall)) return '未知的牆面'
  if (!isNum(x) || !isNum(y)) return '位置無效'
  if (type.custom && !isAssetId(item.asset)) return '圖片無效'
  const { w, h } = furnDims(item)
  const { halfW, height } = wallSpan(wall)
  // The x is the item's middle, so half its width must fit on both sides: with a halfW of 2, a
  // shelf 0.8 wide may go as far as 1.6. The small tolerance keeps rounding errors from refusing
  // an item that is flush with the edge.
  const across = x - w / 2 >= -halfW - 1e-6 && x + w / 2 <= halfW + 1e-6
  if (!across || y < -1e-6 || y + h > height + 1e-6) return '超出牆面範圍'
  const block = layout.walls[wall]?.blocked.find((cells) => hangsOver(item, cells))
  return block ? `這裡是${block.label ?? '禁放區'}，不能掛` : true
}

function canStand(
  others: readonly LayoutFurniture[],
  item: FurnitureFields,
  type: FurnitureType,
): Verdict {
  if (!isNum(item.x) || !isNum(item.z)) return '位置無效'
  if (type.custom && !isAssetId(item.asset)) return '圖片無效'
  const { rect, poly, mezz, columns } = roomDef()
  const foot = footRect(item)
  const room = { x0: ROOM_BOX.xL, x1: ROOM_BOX.xR, z0: 0, z1: ROOM_BOX.depth }
  if (!rectInside(foot, room, 1e-6)) return '超出房間範圍'
  // The bounding box alone is enough for a rectangular room. In other shapes the footprint can lie
  // inside that box and still cross a wall, so it is also tested against the polygon.
  if (!rect && !rectInPoly(poly, foot, 1e-6)) return '超出房間範圍'
  if (item.level !== undefined && item.level !== 1) return '位置無效'
  const storey = storeyOf(item)
  if (storey === 1 && !mezz) return '這個房間沒有夾層'
  if (storey === 1 && mezz && !rectInside(foot, mezz, 1e-6)) return '超出夾層樓板'
  // An area without a level belongs to the ground floor, so it does not restrict items on the
  // mezzanine above it.
  const clear = currentRules().doorClear.find(
    (area) => (area.level ?? 0) === storey && rectHit(foot, area),
  )
  // Rugs may lie in a door's or the stairs' clearance, but they still have to avoid columns and
  // other rugs below.
  if (clear && type.kind !== 'rug') {
    return clear.label === '樓梯' ? '樓梯前要留走道' : `${clear.label}前要留開門的空間`
  }
  if (columns.some((column) => rectHit(foot, column))) return '會擋到柱子'
  if (type.kind === 'top' && !hostAmong(others, item)) return `${type.name}要放在桌面或床頭櫃上`
  for (const other of others) {
    const otherType = furnitureType(other)
    // Only items of the same kind block each other: lamps stand on desks, and desks on rugs.
    if (otherType?.kind !== type.kind || storeyOf(other) !== storey) continue
    if (!rectHit(foot, footRect(other))) continue
    return type.kind === 'rug' ? '地毯之間不能重疊' : `與${otherType.name}重疊`
  }
  return true
}

/** Whether an item's body fits between the roof, room obstacles, cabinets and other items. */
function canFit(
  layout: CabinetLayout,
  others: readonly LayoutFurniture[],
  item: FurnitureFields,
  type: FurnitureType,
): Verdict {
  const box = boxAmong(others, item)
  if (!underRoof(box)) return '會頂到斜屋頂'
  const obstacle = obstaclesOf(layout).find((other) => boxesHit(other, box))
  if (obstacle) return `會擋到${obstacle.label}`
  if (layout.cabinets.some((cabinet) => boxesHit(cabinetWorldBox(layout, cabinet), box))) {
    return '與櫃體相撞'
  }
  for (const other of others) {
    const otherType = furnitureType(other)
    if (!otherType || otherType.kind === 'rug') continue
    // Pairs without a wall item are skipped: canStand has already compared footprints within a
    // kind, and a lamp has to be free to touch its desk. Pairs with a wall item need heights too,
    // since a picture may hang above a desk although their footprints overlap.
    if (type.kind !== 'wall' && otherType.kind !== 'wall') continue
    if (boxesHit(boxAmong(others, other), box)) return `與${otherType.name}相撞`
  }
  return true
}

/** Whether an item may stand or hang where it is; `ignoreId` names the one it replaces. */
export function canPlaceFurniture(
  layout: CabinetLayout,
  item: FurnitureFields,
  ignoreId: string | null = null,
): Verdict {
  // Comes first because wallSpan, roomDef and currentRules take no layout and would otherwise
  // answer for whichever room was entered before.
  enterRoom(layout)
  const type = furnitureType(item)
  if (!type) return '未知的家具'
  // Without this filter, an item that is moved slightly would collide with its own old position.
  const others = furnitureOf(layout).filter(({ id }) => id !== ignoreId)
  const verdict = type.kind === 'wall' ? canHang(layout, item, type) : canStand(others, item, type)
  // Rugs skip canFit, so furniture and cabinets may stand over them.
  if (verdict !== true || type.kind === 'rug') return verdict
  return canFit(layout, others, item, type)
}

/** Adds an item. A stored one can keep its id with `keptId`. */
export function placeFurniture(
  layout: CabinetLayout,
  type: unknown,
  raw: unknown,
  keptId?: string,
): Outcome<{ furniture: LayoutFurniture }> {
  // normFurniture already depends on the room, for its wall ids and its mezzanine, so the room is
  // entered before it and not just inside canPlaceFurniture.
  enterRoom(layout)
  const item = normFurniture(type, raw)
  if (!item) return refuse(own(FURNITURE_TYPES, type) ? '位置無效' : '未知的家具')
  const verdict = canPlaceFurniture(layout, item)
  if (verdict !== true) return refuse(verdict)
  const furniture = { id: keptId ?? nextId(layout, 'f'), ...item }
  layout.furniture ??= []
  layout.furniture.push(furniture)
  return { ok: true, furniture }
}

const POSITION = ['x', 'z', 'y', 'rot', 'wall', 'level'] as const

/** Remembers where an item is. Returns a function that puts it back there. */
function rememberPlace(item: LayoutFurniture): () => void {
  // Records only the keys that exist, so that restoring also removes a key the move added, such as
  // level on an item from the ground floor.
  const before = POSITION.filter((key) => key in item).map((key) => [key, item[key]])
  return () => {
    for (const key of POSITION) if (key !== 'x') delete item[key]
    Object.assign(item, Object.fromEntries(before))
  }
}

export interface FurnitureMove {
  wall?: string | null
  x?: number | null
  y?: number | null
  z?: number | null
  rot?: number | null
  level?: number | null
}

/** Moves an item together with what stands on it. */
export function moveFurniture(
  layout: CabinetLayout,
  id: unknown,
  changes: FurnitureMove = {},
): Outcome<{ furniture: LayoutFurniture }> {
  const item = getFurniture(layout, id)
  if (!item) return refuse('找不到家具')
  enterRoom(layout)
  const { kind, top } = FURNITURE_TYPES[item.type]
  const keys =
    kind === 'wall' ? (['wall', 'x', 'y'] as const) : (['x', 'z', 'rot', 'level'] as const)
  // Null and undefined both keep the current value, while 0 is a real change: level 0 brings an
  // item down from the mezzanine. Keys that don't suit the kind, such as z for a wall item, are
  // ignored.
  const place: Fields = Object.fromEntries(keys.map((key) => [key, changes[key] ?? item[key]]))
  const target = normFurniture(item.type, { ...customFields(item), ...place })
  if (!target) return refuse('位置無效')

  const carried = top === undefined ? [] : riders(layout, item)
  const without = furnitureOf(layout).filter((other) => !carried.includes(other))
  // Tests the target against a shallow copy without the riders, so a refusal at this point leaves
  // the real layout untouched.
  const verdict = canPlaceFurniture({ ...layout, furniture: without }, target, item.id)
  if (verdict !== true) return refuse(verdict)

  const putBack = [item, ...carried].map(rememberPlace)
  // The shift must be taken before the assignment below overwrites the old position. A desk going
  // from x 1 to 1.25 takes a lamp at 1.1 to 1.35. Riders are only shifted, not swung around when
  // the host turns.
  const dx = target.x - item.x
  const dz = (target.z ?? 0) - (item.z ?? 0)
  Object.assign(item, target)
  // Object.assign can't remove a key, so an item coming down from the mezzanine would otherwise
  // keep its level of 1.
  if (target.level === undefined) delete item.level
  // Moves all riders before testing them: they would collide with neighbours that are yet to move.
  for (const rider of carried) {
    rider.x = r4(rider.x + dx)
    rider.z = r4((rider.z ?? 0) + dz)
    if (item.level === 1) rider.level = 1
    else delete rider.level
  }
  // Riders are tested in the real layout, where the host has already moved, because a top item
  // needs a host beneath its new position.
  const stuck = carried.find((rider) => canPlaceFurniture(layout, rider, rider.id) !== true)
  if (stuck) {
    putBack.forEach((restore) => restore())
    return refuse(`上面的${FURNITURE_TYPES[stuck.type].name}跟著移過去會放不下`)
  }
  if (kind === 'top') listAfterHost(layout, item)
  return { ok: true, furniture: item }
}

/** Lists an item after its host: stored layouts are read in order, so the host must come first. */
function listAfterHost(layout: CabinetLayout, item: LayoutFurniture) {
  const items = furnitureOf(layout)
  const host = hostAmong(items, item)
  const from = items.indexOf(item)
  const to = host ? items.indexOf(host) : -1
  // The inner splice runs first and moves the host down one index, so inserting at the old `to`
  // lands right behind it: lamp, rug, desk becomes rug, desk, lamp. Without a host `to` is -1 and
  // nothing moves.
  if (to > from) items.splice(to, 0, ...items.splice(from, 1))
}
