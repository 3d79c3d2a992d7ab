import type { Box, Point3, Triple } from '@/lib/cabinet/model/boxes'
import { camLvl, frameOf, roomDef, wallLevel } from '@/lib/cabinet/model/currentRoom'
import type { FloorRect } from '@/lib/cabinet/model/floorPlan'
import { profileAt, roofHeight } from '@/lib/cabinet/model/roomWalls'

export const hasRoof = () => roomDef().roof !== undefined
export const hasMezz = () => roomDef().mezz !== undefined
export const hasCeilingShape = () => hasRoof() || hasMezz() || roomDef().beams.length > 0

export function roofAt(x: number, z: number): number {
  const { roof, height } = roomDef()
  return roof ? roofHeight(roof, x, z) : height
}

/** Whether a box stays below the roof. */
export function underRoof({ x0, x1, z0, z1, y1 }: Box, tolerance = 1e-6): boolean {
  if (!hasRoof()) return true
  const lowest = Math.min(roofAt(x0, z0), roofAt(x1, z0), roofAt(x0, z1), roofAt(x1, z1))
  return y1 <= lowest + tolerance
}

/** The height of a wall at a position along it, counted from its middle. */
export function wallTopAt(wall: string, x: number): number {
  const { top, height } = frameOf(wall)
  return top ? profileAt(top, x) : height
}

/** A wall's lowest height between two positions. The ends are enough, since the ridge is higher. */
export const wallTopOver = (wall: string, x0: number, x1: number) =>
  Math.min(wallTopAt(wall, x0), wallTopAt(wall, x1))

export const floorY = (level: number) => (level === 1 ? (roomDef().mezz?.y1 ?? 0) : 0)

/** The ceiling of a storey above a floor point. */
export function ceilAt(x: number, z: number, level = 0): number {
  const { mezz } = roomDef()
  const below =
    mezz &&
    level !== 1 &&
    x > mezz.x0 - 1e-9 &&
    x < mezz.x1 + 1e-9 &&
    z > mezz.z0 - 1e-9 &&
    z < mezz.z1 + 1e-9
  return below ? mezz.y0 : roofAt(x, z)
}

interface Beam extends FloorRect {
  y0: number
}

/** The beams that a camera facing a wall must stay under, including the mezzanine's slab. */
export function camBeams(wall: string | null = null): Beam[] {
  const { beams, mezz, bbox } = roomDef()
  if (!mezz || camLvl(wall) === 1) return beams
  const { x0, x1, y0, z1 } = mezz
  const slab = { x0, x1, z0: mezz.rail.z0, z1, y0 }
  // A camera that faces a wall under the mezzanine stays below the slab's height everywhere.
  const low = { x0: bbox.xL, x1: bbox.xR, z0: bbox.z0, z1: bbox.z1, y0 }
  return [...beams, slab, ...(wallLevel(wall) === 'lo' ? [low] : [])]
}

/** The lowest underside of the beams within `pad` of a point; infinite without any. */
export const beamCeilAt = (x: number, z: number, pad: number, wall: string | null = null) =>
  camBeams(wall).reduce((lowest, beam) => {
    const over = x > beam.x0 - pad && x < beam.x1 + pad && z > beam.z0 - pad && z < beam.z1 + pad
    return over ? Math.min(lowest, beam.y0) : lowest
  }, Infinity)

export function ceilingAt(x: number, z: number, pad = 0, wall: string | null = null): number {
  const roof = hasRoof() ? Math.min(roofAt(x - pad, z), roofAt(x + pad, z)) : roomDef().height
  return Math.min(roof, beamCeilAt(x, z, pad, wall))
}

/** The greatest height for a camera with a given radius above a point. */
export const cameraMaxY = (x: number, z: number, radius: number, wall: string | null = null) =>
  (hasCeilingShape() ? ceilingAt(x, z, radius, wall) : roomDef().height) - radius / 2

/** Where a rising ray first reaches the roof lowered by `pad`. */
export function roofRayHit([ox, oy, oz]: Triple, [dx, dy, dz]: Triple, pad = 0): Point3 | null {
  if (!hasRoof() || dy <= 0.000001) return null
  const at = (t: number): Point3 => ({ x: ox + dx * t, y: oy + dy * t, z: oz + dz * t })
  const above = (t: number) => {
    const { x, y, z } = at(t)
    return y - (roofAt(x, z) - pad) >= 0
  }
  if (above(0)) return at(0)
  const furthest = (roomDef().height + 1 - oy) / dy
  const steps = 400
  for (let k = 1; k <= steps; k++) {
    let high = (furthest * k) / steps
    if (!above(high)) continue
    let low = (furthest * (k - 1)) / steps
    for (let i = 0; i < 40; i++) {
      const middle = (low + high) / 2
      if (above(middle)) high = middle
      else low = middle
    }
    return at(high)
  }
  return null
}
