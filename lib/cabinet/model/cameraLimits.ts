import type { Point3, Triple } from '@/lib/cabinet/model/boxes'
import { beamCeilAt, camBeams, wallTopAt } from '@/lib/cabinet/model/ceilings'
import { roomDef, wallBase } from '@/lib/cabinet/model/currentRoom'
import { rayExit } from '@/lib/cabinet/model/floorPlan'
import { walkArea } from '@/lib/cabinet/model/walkArea'
import { wallDirToWorld, wallToWorld } from '@/lib/cabinet/model/wallFrames'

/** Distance between the samples of a camera's path, in metres. */
const SAMPLE = 0.02

/**
 * How far a camera may go from a point on a wall before it meets a beam or the ceiling. Infinite
 * where there are no beams: the ceiling isn't checked then.
 */
export function cameraCeilLimit(
  wall: string,
  x: number,
  y: number,
  dx: number,
  dy: number,
  dz: number,
  r: number,
  longest = 15,
): number {
  if (camBeams(wall).length === 0) return Infinity
  const { roof, height } = roomDef()
  const ceiling = roof ? Infinity : height
  const blocked = (t: number) => {
    const plan = wallToWorld(wall, { x: x + dx * t, y: 0, z: dz * t })
    const top = Math.min(ceiling, beamCeilAt(plan.x, plan.z, r, wall))
    return y + dy * t > top - wallBase(wall) - r
  }
  const end = longest + 1e-9
  let free = 0
  if (blocked(0)) {
    if (dy > 0) return 0
    while (free <= end && blocked(free)) free += SAMPLE
    if (free > end) return 0
  }
  for (let t = free + SAMPLE; t <= end; t += SAMPLE) {
    if (!blocked(t)) continue
    let low = t - SAMPLE
    let high = t
    for (let i = 0; i < 30; i++) {
      const middle = (low + high) / 2
      if (blocked(middle)) high = middle
      else low = middle
    }
    return low
  }
  return Infinity
}

/** The highest point above a wall's base that a view may focus on. */
export function focusTopAt(wall: string, x: number, z: number): number {
  const plan = wallToWorld(wall, { x, y: 0, z })
  const beam = beamCeilAt(plan.x, plan.z, 0, wall) - wallBase(wall)
  return Math.max(0, Math.min(wallTopAt(wall, x), beam) - z)
}

/** Where a rising ray meets the ceiling of a room with a mezzanine. */
export function ceilRayHit([ox, oy, oz]: Triple, [dx, dy, dz]: Triple, r = 0): Point3 | null {
  const { mezz, height } = roomDef()
  if (!mezz || dy <= 0.000001) return null
  const meet = (y: number) => {
    const t = (y - oy) / dy
    return t > 0 ? { x: ox + dx * t, y, z: oz + dz * t } : null
  }
  const overSlab = ({ x, z }: Point3) => x > mezz.x0 && x < mezz.x1 && z > mezz.z0 && z < mezz.z1
  const underside = oy < mezz.y0 ? meet(mezz.y0 - r) : null
  if (underside && overSlab(underside)) return underside
  const ceiling = meet(height - r)
  return ceiling && (!overSlab(ceiling) || oy >= mezz.y1) ? ceiling : null
}

/** How far a camera may go along the floor before it leaves the walk area. */
export function roomRayLimit(
  wall: string,
  x: number,
  z: number,
  dx: number,
  dz: number,
  r: number,
): number {
  const nearest = r + 0.0001
  if (z < nearest && dz <= 1e-9) return 0
  const skipped = z < nearest ? (nearest - z) / dz : 0
  const start = wallToWorld(wall, { x: x + dx * skipped, y: 0, z: z + dz * skipped })
  const direction = wallDirToWorld(wall, { x: dx, y: 0, z: dz })
  const area = walkArea(r)
  const exit = rayExit(area.loops, start.x, start.z, direction.x, direction.z, area.inside)
  return exit > 0 ? skipped + exit : 0
}
