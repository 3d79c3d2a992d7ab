/*
 * Decides whether a cabinet may stand at a place and adds it if so. canPlaceCabinet() checks
 * untyped input step by step, from known names through the half-cell grid and the wall's range to
 * blocked cells, and hands over to collision() last, when the values are known to be valid. The
 * result is true or the text of the first refusal. Placing and moving share this check, and it
 * doesn't change the layout's items.
 */
import { boxesHit } from '@/lib/cabinet/model/boxes'
import { cabinetWorldBox } from '@/lib/cabinet/model/cabinetGeometry'
import { CABINET_TYPES, type CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import { hasRoof, underRoof } from '@/lib/cabinet/model/ceilings'
import { cabWall, enterRoom, isWallId } from '@/lib/cabinet/model/currentRoom'
import { normBlocked, type BlockedInput } from '@/lib/cabinet/model/emptyLayout'
import { furnitureBox, furnitureOf, furnitureType } from '@/lib/cabinet/model/furnitureGeometry'
import { nextId } from '@/lib/cabinet/model/itemIds'
import {
  refuse,
  type CabinetLayout,
  type LayoutCabinet,
  type Outcome,
  type Verdict,
} from '@/lib/cabinet/model/layout'
import { isHalf, overlap } from '@/lib/cabinet/model/numbers'
import { own } from '@/lib/cabinet/model/ownKeys'
import { FINISHES } from '@/lib/cabinet/model/surfaces'
import { firstBlock } from '@/lib/cabinet/model/wallCells'
import { obstaclesOf } from '@/lib/cabinet/model/wallFrames'

/** Checks a cabinet for collisions with the roof, other cabinets, room obstacles and furniture. */
function collision(
  layout: CabinetLayout,
  type: CabinetTypeId,
  col: number,
  row: number,
  ignoreId: string | null,
  wall: string,
): Verdict {
  const { w, h } = CABINET_TYPES[type]
  const box = cabinetWorldBox(layout, { type, wall, col, row })
  // Cells can lie within the wall's grid and still reach into a sloping roof, so the box itself is
  // tested.
  if (!underRoof(box)) return '會頂到斜屋頂，不能放'
  for (const other of layout.cabinets) {
    // The cabinet being moved still has its old place in the list and must not block itself.
    if (other.id === ignoreId) continue
    if (cabWall(other) !== wall) {
      // Columns on different walls can't be compared, so the boxes are compared in the room's
      // coordinates. This catches cabinets that meet in a corner.
      if (boxesHit(box, cabinetWorldBox(layout, other))) return '與隔壁牆的櫃體相撞'
      continue
    }
    const size = CABINET_TYPES[other.type]
    // On one wall cabinets all start at the wall's surface, so columns and rows decide alone.
    // Columns 2 to 4 and 4 to 5 only touch, and both cabinets fit.
    const sameColumns = overlap(col, col + w, other.col, other.col + size.w)
    if (sameColumns && overlap(row, row + h, other.row, other.row + size.h)) {
      return '與其他櫃體重疊'
    }
  }
  const obstacle = obstaclesOf(layout).find((other) => boxesHit(other, box))
  if (obstacle) return `會穿過${obstacle.label}，不能放`
  for (const item of furnitureOf(layout)) {
    const furniture = furnitureType(item)
    // Rugs are passed over because cabinets may stand on them; items of an unknown type have no
    // box to test.
    if (!furniture || furniture.kind === 'rug') continue
    if (boxesHit(furnitureBox(layout, item), box)) return `與家具（${furniture.name}）相撞`
  }
  return true
}

/** Whether a cabinet may hang at a place; `ignoreId` names the one that is being moved. */
export function canPlaceCabinet(
  layout: CabinetLayout,
  type: unknown,
  col: unknown,
  row: unknown,
  finish: unknown = 'white',
  ignoreId: string | null = null,
  wall: unknown = 'front',
): Verdict {
  // isWallId(), hasRoof() and underRoof() are given no layout and answer for the current room, so
  // this must come before them.
  enterRoom(layout)
  // own() accepts only the table's own keys. Inherited names such as '__proto__' are refused, and
  // `type` can be used as a key below.
  if (!own(CABINET_TYPES, type)) return '未知的櫃體型號'
  if (!own(FINISHES, finish)) return '未知的外觀'
  // The wall must exist in the current room and also have a grid in this layout.
  const grid = isWallId(wall) && own(layout.walls, wall) ? layout.walls[wall] : undefined
  if (!isWallId(wall) || !grid) return '未知的牆面'
  // This also refuses texts such as '1', which would otherwise be joined to the width instead of
  // added to it.
  if (!isHalf(col) || !isHalf(row)) return '位置必須是半格的倍數'
  const { w, h } = CABINET_TYPES[type]
  const acrossFits = col >= 0 && col + w <= grid.cols
  const tooHigh = row + h > grid.rows
  // The roof is named only if height is the sole problem; a cabinet that also overruns the wall
  // sideways gets the general message below.
  if (hasRoof() && acrossFits && row >= 0 && tooHigh) return '太高了，會頂到斜屋頂'
  if (!acrossFits || row < 0 || tooHigh) return '超出牆面範圍'
  const block = firstBlock(grid.blocked, col, col + w, row, row + h)
  if (block) {
    return `這裡是${block.label ?? (wall === 'front' ? '窗戶' : '禁放區')}，不能放`
  }
  return collision(layout, type, col, row, ignoreId, wall)
}

/** Adds a cabinet. A stored one can keep its id with `keptId`. */
export function placeCabinet(
  layout: CabinetLayout,
  type: unknown,
  col: unknown,
  row: unknown,
  finish: unknown = 'white',
  withShelves = true,
  wall: unknown = 'front',
  keptId?: string,
): Outcome<{ cabinet: LayoutCabinet }> {
  const verdict = canPlaceCabinet(layout, type, col, row, finish, null, wall)
  if (verdict !== true) return refuse(verdict)
  // canPlaceCabinet() has checked these values.
  const known = { type, wall, finish } as Pick<LayoutCabinet, 'type' | 'wall' | 'finish'>
  // The shelves are copied so that later changes to this cabinet can't reach the type's shared
  // list. Adding 0 to the position turns -0 into 0.
  const cabinet: LayoutCabinet = {
    id: keptId ?? nextId(layout, 'c'),
    type: known.type,
    wall: known.wall,
    col: Number(col) + 0,
    row: Number(row) + 0,
    finish: known.finish,
    shelves: withShelves ? [...CABINET_TYPES[known.type].defaultShelves] : [],
    parts: [],
  }
  layout.cabinets.push(cabinet)
  return { ok: true, cabinet }
}

/** The cabinets that a set of blocked cells would cover. */
export function blockedConflicts(layout: CabinetLayout, blocked: BlockedInput) {
  enterRoom(layout)
  const lists = normBlocked(blocked)
  return layout.cabinets
    .filter((cabinet) => {
      const { w, h } = CABINET_TYPES[cabinet.type]
      const { col, row } = cabinet
      // The block that was found, or nothing, serves as the filter's condition. A wall without a
      // list has no conflicts.
      return firstBlock(lists[cabWall(cabinet)] ?? [], col, col + w, row, row + h)
    })
    .map((cabinet) => ({ wall: cabWall(cabinet), id: cabinet.id }))
}
