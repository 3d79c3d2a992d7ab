import { CELL } from '@/lib/cabinet/model/grid'
import { r4 } from '@/lib/cabinet/model/numbers'

export interface FloorPoint {
  x: number
  z: number
}

/** Heights along a wall's top edge, ordered by their position from the wall's middle. */
export type TopProfile = readonly (readonly [t: number, height: number])[]

/** A pitched roof that slopes along x, with its ridge parallel to z. */
export interface RoomRoof {
  axis: 'x'
  ridge: number
  half: number
  eave: number
  peak: number
}

export interface RoomWall {
  id: string
  name: string
  /** Start and end corner on the floor plan. */
  a: FloorPoint
  b: FloorPoint
  len: number
  cols: number
  rows: number
  height: number
  /** The wall's middle at its base. */
  origin: { x: number; y: number; z: number }
  rot: number
  c: number
  s: number
  /** Points into the room. */
  normal: FloorPoint
  /** Under a pitched roof only: the shape of the top edge. */
  top?: TopProfile
  /** In a room with a mezzanine only: the height of the wall's base. */
  base?: number
  /** In the tall part of such a room, under the mezzanine or on it. */
  level?: 'hi' | 'lo' | 'up'
}

/** Whole cells up a wall, leaving at least 0.1 m under its top. */
const rowsUnder = (height: number) => Math.floor((height - 0.1) / CELL + 1e-9)

export function mkWall(
  id: string,
  [ax, az]: readonly [number, number],
  [bx, bz]: readonly [number, number],
  height: number,
  base = 0,
): RoomWall {
  const len = r4(Math.hypot(bx - ax, bz - az))
  const c = Math.round((bx - ax) / len) + 0
  const s = Math.round(-(bz - az) / len) + 0
  return {
    id,
    name: '',
    a: { x: ax, z: az },
    b: { x: bx, z: bz },
    len,
    cols: Math.floor(len / CELL + 1e-9),
    rows: rowsUnder(height),
    height,
    origin: { x: (ax + bx) / 2, y: base, z: (az + bz) / 2 },
    rot: Math.atan2(s, c),
    c,
    s,
    normal: { x: s, z: c },
  }
}

export const roofHeight = (roof: RoomRoof, x: number, _z?: number): number =>
  roof.peak - (roof.peak - roof.eave) * Math.min(1, Math.abs(x - roof.ridge) / roof.half)

function wallTopProfile(roof: RoomRoof, wall: RoomWall): TopProfile {
  const half = wall.len / 2
  const ux = (wall.b.x - wall.a.x) / wall.len
  const at = (t: number) => r4(roofHeight(roof, wall.origin.x + ux * t))
  const start = [-half, at(-half)] as const
  const end = [half, at(half)] as const
  if (Math.abs(ux) > 1e-9) {
    const ridge = (roof.ridge - wall.origin.x) / ux
    if (ridge > -half + 1e-9 && ridge < half - 1e-9) return [start, [r4(ridge), at(ridge)], end]
  }
  return [start, end]
}

/** The wall cut to the roof line. */
export function cutToRoof(roof: RoomRoof, wall: RoomWall): RoomWall {
  const top = wallTopProfile(roof, wall)
  const height = Math.max(...top.map(([, y]) => y))
  return { ...wall, height, rows: rowsUnder(height), top }
}

/** The height of a wall's top edge at a position from the wall's middle. */
export function profileAt(profile: TopProfile, t: number): number {
  let before = profile[0]
  if (!before) return 0
  if (t <= before[0]) return before[1]
  for (const point of profile.slice(1)) {
    if (t <= point[0]) {
      const width = point[0] - before[0]
      return width < 1e-12
        ? Math.min(before[1], point[1])
        : before[1] + ((point[1] - before[1]) * (t - before[0])) / width
    }
    before = point
  }
  return before[1]
}
