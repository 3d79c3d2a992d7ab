import type { Box } from '@/lib/cabinet/model/boxes'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { CELL } from '@/lib/cabinet/model/grid'
import { clamp } from '@/lib/cabinet/model/numbers'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'
import { boxToWall, type Frame } from '@/lib/cabinet/model/wallTransforms'

/** Wall cells on which no cabinet may stand, and what is in the way. */
export interface BlockedCell {
  c0: number
  c1: number
  r0: number
  r1: number
  label?: string
}

/** Things on the floor block the wall up from its base; things on the wall only where they hang. */
export type BlockKind = 'floor' | 'wall'

export const MAX_CABINET_DEPTH = Math.max(...Object.values(CABINET_TYPES).map(({ depth }) => depth))

/** The first column that a stretch of wall touches and the one after its last. */
export function columnsOver({ cols }: { cols: number }, x0: number, x1: number): [number, number] {
  const half = (cols * CELL) / 2
  return [
    clamp(Math.floor((x0 + half) / CELL + 1e-6), 0, cols),
    clamp(Math.ceil((x1 + half) / CELL - 1e-6), 0, cols),
  ]
}

/** The cells that a box in the room takes from a wall; null when no cabinet there can reach it. */
export function blockOnWall(
  wall: Frame & Pick<RoomWall, 'cols' | 'rows'>,
  worldBox: Box,
  kind: BlockKind,
  label: string,
): BlockedCell | null {
  const box = boxToWall(wall, worldBox)
  if (box.z0 > MAX_CABINET_DEPTH + 0.02 || box.z1 < -0.05) return null
  const [c0, c1] = columnsOver(wall, box.x0, box.x1)
  const hung = kind === 'wall'
  const r0 = hung ? clamp(Math.floor(box.y0 / CELL + 1e-6), 0, wall.rows) : 0
  const r1 = clamp(Math.ceil(box.y1 / CELL - 1e-6) + (hung ? 0 : 1), 0, wall.rows)
  return c1 > c0 && r1 > r0 ? { c0, c1, r0, r1, label } : null
}
