/*
 * Finds what a grid point or a ray meets in the room, and where a new cabinet snaps to. The
 * pickers pass the layout to enterRoom before they use the helpers for walls, furniture and
 * patches, so keep that call first. Ray results carry t, the distance along the ray in units of
 * its direction, so results for the same ray can be compared.
 */
import { rayBox, type Triple } from '@/lib/cabinet/model/boxes'
import { CABINET_TYPES, type CabinetTypeId } from '@/lib/cabinet/model/cabinetTypes'
import { cabWall, enterRoom, wallOf } from '@/lib/cabinet/model/currentRoom'
import { furnitureBox, furnitureOf, furnitureType } from '@/lib/cabinet/model/furnitureGeometry'
import type {
  CabinetLayout,
  LayoutCabinet,
  LayoutFurniture,
  WallPatch,
} from '@/lib/cabinet/model/layout'
import { patchesOf } from '@/lib/cabinet/model/patches'
import { rayToWall } from '@/lib/cabinet/model/wallFrames'

/** The cabinet that covers a point of a wall's grid. */
export function cabinetAtPoint(
  layout: CabinetLayout,
  col: number,
  row: number,
  wall = 'front',
): LayoutCabinet | null {
  enterRoom(layout)
  const covers = (cabinet: LayoutCabinet) => {
    const { w, h } = CABINET_TYPES[cabinet.type]
    return (
      cabWall(cabinet) === wall &&
      col >= cabinet.col &&
      col < cabinet.col + w &&
      row >= cabinet.row &&
      row < cabinet.row + h
    )
  }
  // The ranges are half-open: a cabinet at column 2 with width 2 covers 2 up to but not including
  // 4, so a point on a shared edge belongs to the right or upper neighbour.
  return layout.cabinets.find(covers) ?? null
}

/** Where a cabinet lands when it is centred on a point of a wall's grid. */
export function resolveCabinetAnchor(
  layout: CabinetLayout,
  type: CabinetTypeId,
  cx: number,
  cy: number,
  wall = 'front',
) {
  const { w, h } = CABINET_TYPES[type]
  const { cols, rows } = wallOf(layout, wall)
  // Anchors snap to half cells. A centre of 3.3 with size 2 gives a start of 2.3, doubled and
  // rounded to 5, so 2.5; on a wall of 4 cells the upper bound makes it 2.
  const anchor = (centre: number, size: number, cells: number) =>
    Math.min(cells - size, Math.max(0, Math.round((centre - size / 2) * 2) / 2))
  return { col: anchor(cx, w, cols), row: anchor(cy, h, rows) }
}

/** The nearest furniture on a ray. With a `wall`, items that hang on other walls are ignored. */
export function pickFurniture(
  layout: CabinetLayout,
  o: Triple,
  d: Triple,
  wall: string | null = null,
): { f: LayoutFurniture; t: number } | null {
  enterRoom(layout)
  let best: { f: LayoutFurniture; t: number } | null = null
  for (const f of furnitureOf(layout)) {
    const type = furnitureType(f)
    if (!type || (type.kind === 'wall' && wall !== null && f.wall !== wall)) continue
    const t = rayBox(o, d, furnitureBox(layout, f), type.kind === 'rug' ? 0.004 : 0.005)
    // The strict comparison keeps the earlier item when two are equally near.
    if (t !== null && t > 0 && (!best || t < best.t)) best = { f, t }
  }
  return best
}

/** The topmost patch of a wall that a ray meets. */
export function pickPatch(
  layout: CabinetLayout,
  origin: Triple,
  direction: Triple,
  wall: string,
): { q: WallPatch; t: number } | null {
  enterRoom(layout)
  const { o, d } = rayToWall(wall, origin, direction)
  // A ray parallel to the wall never meets its plane, and the division below would blow up.
  if (Math.abs(d[2]) < 1e-9) return null
  const t = -o[2] / d[2]
  if (t <= 0) return null
  const u = o[0] + d[0] * t
  const v = o[1] + d[1] * t
  // Later patches lie on top, hence the search from the end. A patch's x is its middle, but its y
  // is its lower edge.
  const q = patchesOf(layout).findLast(
    (patch) =>
      patch.wall === wall &&
      u >= patch.x - patch.w / 2 &&
      u <= patch.x + patch.w / 2 &&
      v >= patch.y &&
      v <= patch.y + patch.h,
  )
  return q ? { q, t } : null
}
