/*
 * Finds the first room surface along a ray. Each surface yields a ray parameter t or null, and the
 * smallest positive t is turned back into a point, or null if nothing is hit. It takes no layout
 * and reads the current room, so the right room must be entered beforehand.
 */
import { rayBox, type Point3, type Triple } from '@/lib/cabinet/model/boxes'
import { roofRayHit, wallTopAt } from '@/lib/cabinet/model/ceilings'
import { currentRules, roomDef } from '@/lib/cabinet/model/currentRoom'
import { pointInPoly } from '@/lib/cabinet/model/floorPlan'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'

const SLACK = 0.000001

/**
 * The nearest point of a wall, the floor, a pitched roof, a column or the mezzanine on a ray. Flat
 * ceilings and beams are ignored.
 */
export function roomSurfaceHit(o: Triple, d: Triple): Point3 | null {
  const { walls, mezz, roof, height, poly, columns } = roomDef()
  const at = (t: number): Point3 => ({ x: o[0] + d[0] * t, y: o[1] + d[1] * t, z: o[2] + d[2] * t })
  const onFloorPlan = (t: number) => {
    const { x, z } = at(t)
    return pointInPoly(poly, x, z)
  }

  const wallHit = ({ id, a, b, len, normal, origin, height: own }: RoomWall): number | null => {
    const against = d[0] * normal.x + d[2] * normal.z
    // Normals point into the room, so walls count only when met from inside.
    if (against > -1e-9) return null
    const t = ((a.x - o[0]) * normal.x + (a.z - o[2]) * normal.z) / against
    const { x, y, z } = at(t)
    // Distance from corner a along the wall; wallTopAt is given the position from the middle
    // instead.
    const u = ((x - a.x) * (b.x - a.x) + (z - a.z) * (b.z - a.z)) / len
    const top = roof ? wallTopAt(id, u - len / 2) : height
    const onWall = u >= -SLACK && u <= len + SLACK && y >= -SLACK && y <= top + SLACK
    // With a mezzanine, walls stand above one another, so each accepts only its own height band.
    const inBand = !mezz || (y >= origin.y - SLACK && y <= origin.y + own + SLACK)
    return onWall && inBand ? t : null
  }

  // These labels must match the ones mezzanineBoxes writes in roomRules.ts.
  const solid = mezz
    ? currentRules().structObs.filter(({ label }) => label === '夾層樓板' || label === '樓梯')
    : []
  const roofHit = roofRayHit(o, d)
  const roofT = roofHit && (roofHit.y - o[1]) / d[1]
  const floorT = d[1] < -1e-9 ? -o[1] / d[1] : null
  const hits = [
    ...walls.map(wallHit),
    ...solid.map((box) => rayBox(o, d, box)),
    roofT !== null && onFloorPlan(roofT) ? roofT : null,
    ...columns.map((column) => rayBox(o, d, column)),
    floorT !== null && onFloorPlan(floorT) ? floorT : null,
  ]
  const nearest = Math.min(...hits.map((t) => (t !== null && t > 1e-9 ? t : Infinity)))
  return Number.isFinite(nearest) ? at(nearest) : null
}
