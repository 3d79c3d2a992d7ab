import { overlap } from '@/lib/cabinet/model/numbers'

export interface Point3 {
  x: number
  y: number
  z: number
}

/** A point or direction as its x, y and z. */
export type Triple = readonly [x: number, y: number, z: number]

export interface Box {
  x0: number
  x1: number
  y0: number
  y1: number
  z0: number
  z1: number
}

/** A box in the room's coordinates, with the name that refusals use for it. */
export interface WorldBox extends Box {
  label: string
  /** The storey of an area that must stay free, in a room with a mezzanine only. */
  level?: number
}

/** The box that two opposite corners span. */
export const boxBetween = (p: Point3, q: Point3): Box => ({
  x0: Math.min(p.x, q.x),
  x1: Math.max(p.x, q.x),
  y0: Math.min(p.y, q.y),
  y1: Math.max(p.y, q.y),
  z0: Math.min(p.z, q.z),
  z1: Math.max(p.z, q.z),
})

/** Whether two boxes overlap. Boxes that only touch don't. */
export const boxesHit = (a: Box, b: Box) =>
  overlap(a.x0, a.x1, b.x0, b.x1) &&
  overlap(a.y0, a.y1, b.y0, b.y1) &&
  overlap(a.z0, a.z1, b.z0, b.z1)

/** The distance along a ray to a box enlarged by `pad`: 0 from inside it, null for a miss. */
export function rayBox(
  [ox, oy, oz]: Triple,
  [dx, dy, dz]: Triple,
  box: Box,
  pad = 0,
): number | null {
  let enter = 0
  let leave = Infinity
  const slabs = [
    [ox, dx, box.x0, box.x1],
    [oy, dy, box.y0, box.y1],
    [oz, dz, box.z0, box.z1],
  ] as const
  for (const [o, d, from, to] of slabs) {
    const low = from - pad
    const high = to + pad
    if (Math.abs(d) < 1e-12) {
      if (o < low || o > high) return null
      continue
    }
    const a = (low - o) / d
    const b = (high - o) / d
    enter = Math.max(enter, Math.min(a, b))
    leave = Math.min(leave, Math.max(a, b))
    if (enter > leave) return null
  }
  return enter
}
