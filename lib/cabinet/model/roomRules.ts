import type { WorldBox } from '@/lib/cabinet/model/boxes'
import { rayExit } from '@/lib/cabinet/model/floorPlan'
import { CELL } from '@/lib/cabinet/model/grid'
import { clamp, r4 } from '@/lib/cabinet/model/numbers'
import type { RoomDef } from '@/lib/cabinet/model/roomGeometry'
import { CURTAIN_OUT, DOOR_FRAME, type RoomOpening } from '@/lib/cabinet/model/roomOpenings'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'
import { blockOnWall, columnsOver, type BlockedCell } from '@/lib/cabinet/model/wallBlocks'
import { boxToWorld, pointToWall } from '@/lib/cabinet/model/wallTransforms'

/** The room's extent, as seen from a wall. */
export interface WallSpan {
  halfW: number
  /** Distance from the wall's middle to the opposite side. */
  depth: number
  height: number
  /** The room's bounding box in the wall's own frame. */
  xMin: number
  xMax: number
  zMax: number
}

/** A window or door on a wall, which no patch may cover. */
export interface PatchOpening {
  x0: number
  x1: number
  y0: number
  y1: number
  label: string
}

type PerWall<T> = Record<string, T>

/** Everything that the placement rules need to know about a room, derived once. */
export interface RoomRules {
  /** Cells that are always blocked, by doors and structure. */
  fixedBlocks: PerWall<BlockedCell[]>
  /** Cells that are blocked by windows, with the curtain hung and with the curtain taken down. */
  winBlocksOn: PerWall<BlockedCell[]>
  winBlocksOff: PerWall<BlockedCell[]>
  /** Cells beside a window that are only blocked while its curtain is hung. */
  curtainBlocks: PerWall<BlockedCell[]>
  doorObs: WorldBox[]
  curtainObs: WorldBox[]
  structObs: WorldBox[]
  /** Areas of the floor that furniture must leave free. Rugs may lie there. */
  doorClear: WorldBox[]
  patchOps: PerWall<PatchOpening[]>
  spans: PerWall<WallSpan>
}

type Extent = readonly [from: number, to: number]

const boxAt = (wall: RoomWall, x: Extent, y: Extent, z: Extent, label: string): WorldBox => ({
  ...boxToWorld(wall, { x0: x[0], x1: x[1], y0: y[0], y1: y[1], z0: z[0], z1: z[1] }),
  label,
})

const WINDOW = '窗戶'
const CURTAIN = '窗簾'
const DOOR = '門'

/** Curtain strips beside a window are ignored if they are narrower than this. */
const LEAST_STRIP = 0.05

function addWindow(rules: RoomRules, def: RoomDef, wall: RoomWall, opening: RoomOpening) {
  const { id, len, rows } = wall
  const { x0, x1, y0, y1 } = opening
  const left = Math.max(-len / 2, x0 - CURTAIN_OUT.left)
  const right = Math.min(len / 2, x1 + CURTAIN_OUT.right)
  const [c0, c1] = columnsOver(wall, left, right)
  const sill = clamp(Math.floor(y0 / CELL + 1e-6), 0, rows)
  rules.winBlocksOn[id]?.push({ c0, c1, r0: sill, r1: rows, label: WINDOW })
  rules.winBlocksOff[id]?.push({ c0, c1, r0: sill, r1: rows, label: WINDOW })

  const rod = opening.rodY ?? def.height - 0.12
  const strips: Extent[] = [
    [left, x0 - 0.05],
    [x1 + 0.05, right],
  ]
  for (const strip of strips) {
    if (strip[1] - strip[0] < LEAST_STRIP) continue
    rules.curtainObs.push(boxAt(wall, strip, [0.04, rod + 0.04], [0.12, 0.27], CURTAIN))
    const [from, to] = columnsOver(wall, ...strip)
    if (sill === 0 || to <= from) continue
    rules.winBlocksOn[id]?.push({ c0: from, c1: to, r0: 0, r1: sill, label: WINDOW })
    rules.curtainBlocks[id]?.push({ c0: from, c1: to, r0: 0, r1: sill, label: CURTAIN })
  }

  rules.patchOps[id]?.push({ x0, x1, y0, y1, label: WINDOW })
  if (opening.kind === 'glass') {
    rules.doorClear.push(boxAt(wall, [x0, x1], [0, 0], [0, 0.5], '落地窗'))
  }
}

function addDoor(rules: RoomRules, wall: RoomWall, opening: RoomOpening) {
  const half = wall.len / 2
  const x0 = opening.t0 - DOOR_FRAME - half
  const x1 = opening.t1 + DOOR_FRAME - half
  const top = opening.y1 + DOOR_FRAME
  const frame = boxAt(wall, [x0, x1], [0, top], [0, 0.05], DOOR)
  const block = blockOnWall(wall, frame, 'wall', DOOR)
  if (block) rules.fixedBlocks[wall.id]?.push(block)
  rules.doorObs.push(boxAt(wall, [x0 - 0.1, x1 + 0.1], [0, top + 0.1], [0, 0.15], DOOR))
  const swing = opening.kind === 'slider' ? 0.6 : 0.95
  rules.doorClear.push(boxAt(wall, [x0, x1], [0, 0], [0, swing], DOOR))
  rules.patchOps[wall.id]?.push({ x0, x1, y0: 0, y1: top, label: DOOR })
}

/** The slab, the ladder, the rail on both sides of it, and the space where one steps off it. */
function mezzanineBoxes({ mezz }: RoomDef): WorldBox[] {
  if (!mezz) return []
  const { x0, x1, y0, y1, z0, z1, top, rail, gap, ladder } = mezz
  const railing = { y0: y1, y1: rail.y1, z0: rail.z0, z1: rail.z1, label: '欄杆' }
  return [
    { x0, x1, y0, y1, z0, z1, label: '夾層樓板' },
    { ...ladder, y0: 0, label: '樓梯' },
    { x0, x1: gap.x0, ...railing },
    { x0: gap.x1, x1, ...railing },
    { ...gap, y0: y1, y1: top, z0, z1: r4(z0 + 0.6), label: '樓梯口' },
  ]
}

export function spanOf({ poly, bbox }: RoomDef, wall: RoomWall): WallSpan {
  const { origin, normal } = wall
  const exit = rayExit([poly], origin.x, origin.z, normal.x, normal.z)
  const p = pointToWall(wall, { x: bbox.xL, y: 0, z: bbox.z0 })
  const q = pointToWall(wall, { x: bbox.xR, y: 0, z: bbox.z1 })
  return {
    halfW: wall.len / 2,
    depth: Number.isFinite(exit) ? exit : 1,
    height: wall.height,
    xMin: Math.min(p.x, q.x),
    xMax: Math.max(p.x, q.x),
    zMax: Math.max(p.z, q.z),
  }
}

export function deriveRules(def: RoomDef): RoomRules {
  const perWall = <T>(make: (wall: RoomWall) => T): PerWall<T> =>
    Object.fromEntries(def.walls.map((wall) => [wall.id, make(wall)]))
  const rules: RoomRules = {
    fixedBlocks: perWall(() => []),
    winBlocksOn: perWall(() => []),
    winBlocksOff: perWall(() => []),
    curtainBlocks: perWall(() => []),
    doorObs: [],
    curtainObs: [],
    structObs: [],
    doorClear: [],
    patchOps: perWall(() => []),
    spans: perWall((wall) => spanOf(def, wall)),
  }
  for (const wall of def.walls) {
    for (const opening of def.openings) {
      if (opening.wall !== wall.id) continue
      if (opening.curtain) addWindow(rules, def, wall, opening)
      else addDoor(rules, wall, opening)
    }
  }
  for (const item of [...def.columns, ...def.beams, ...mezzanineBoxes(def)]) {
    rules.structObs.push({ ...item })
    for (const wall of def.walls) {
      const block = blockOnWall(wall, item, 'wall', item.label)
      if (block) rules.fixedBlocks[wall.id]?.push(block)
    }
  }
  if (def.mezz) {
    const { x0, x1, z0 } = def.mezz.ladder
    const foot = { x0, x1, y0: 0, y1: 0, z0: r4(z0 - 0.6), z1: z0, label: '樓梯' }
    rules.doorClear = [...rules.doorClear, foot].map((clear) => ({ ...clear, level: 0 }))
  }
  return rules
}
