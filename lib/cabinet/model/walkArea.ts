import { camLvl, roomDef } from '@/lib/cabinet/model/currentRoom'
import {
  edgesOf,
  insetPoly,
  pointInPoly,
  type FloorRect,
  type Polygon,
} from '@/lib/cabinet/model/floorPlan'
import type { RoomDef } from '@/lib/cabinet/model/roomGeometry'
import type { FloorPoint } from '@/lib/cabinet/model/roomWalls'

/** The floor that keeps a margin from walls, columns and the ladder. */
export interface WalkArea {
  poly: Polygon
  cols: readonly FloorRect[]
  /** The outline, then the outline of every hole. */
  loops: readonly Polygon[]
  inside: (x: number, z: number) => boolean
}

const areas = new WeakMap<RoomDef, Map<number, WalkArea>>()

function buildWalkArea(def: RoomDef, margin: number): WalkArea {
  const poly = margin === 0 ? def.poly : insetPoly(def.poly, margin)
  const solid: FloorRect[] = def.mezz ? [...def.columns, def.mezz.ladder] : def.columns
  const cols = solid.map(({ x0, x1, z0, z1 }) => ({
    x0: x0 - margin,
    x1: x1 + margin,
    z0: z0 - margin,
    z1: z1 + margin,
  }))
  const holes = cols.map(({ x0, x1, z0, z1 }): Polygon => [
    [x0, z0],
    [x1, z0],
    [x1, z1],
    [x0, z1],
  ])
  return {
    poly,
    cols,
    loops: [poly, ...holes],
    inside: (x, z) =>
      pointInPoly(poly, x, z) && !cols.some((c) => c.x0 < x && x < c.x1 && c.z0 < z && z < c.z1),
  }
}

export function walkArea(margin: number): WalkArea {
  const def = roomDef()
  const known = areas.get(def) ?? new Map<number, WalkArea>()
  areas.set(def, known)
  const area = known.get(margin) ?? buildWalkArea(def, margin)
  known.set(margin, area)
  return area
}

/** Both storeys share one floor plan, so the wall makes no difference. */
export const pointInRoom = (x: number, z: number, margin = 0, _wall?: string | null): boolean =>
  walkArea(margin).inside(x, z)

/** The point itself, or the nearest one just inside the walk area. */
export function clampPointInRoom(
  x: number,
  z: number,
  margin = 0.1,
  wall: string | null = null,
): FloorPoint {
  const area = walkArea(margin)
  if (area.inside(x, z)) return { x, z }
  const step = Math.min(0.0001, margin / 2 + 0.000001)
  // Slightly larger than the area, so that points on its outline are accepted.
  const accepted = walkArea(Math.max(0, margin - 0.000001))
  let best: FloorPoint | null = null
  let nearest = Infinity
  for (const [[px, pz], [qx, qz]] of area.loops.flatMap(edgesOf)) {
    const dx = qx - px
    const dz = qz - pz
    const length = Math.hypot(dx, dz) || 1
    const along = ((x - px) * dx + (z - pz) * dz) / (length * length)
    const t = Math.min(1, Math.max(0, along))
    for (const side of [step, -step]) {
      const point = {
        x: px + dx * t - (dz / length) * side,
        z: pz + dz * t + (dx / length) * side,
      }
      const distance = Math.hypot(point.x - x, point.z - z)
      if (distance < nearest && accepted.inside(point.x, point.z)) {
        best = point
        nearest = distance
      }
    }
  }
  if (best) return best
  const { mezz, center } = roomDef()
  return mezz && camLvl(wall) === 1
    ? { x: (mezz.x0 + mezz.x1) / 2, z: (mezz.z0 + mezz.z1) / 2 }
    : { ...center }
}
