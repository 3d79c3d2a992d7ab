import { radians } from '@/lib/cabinet/model/numbers'

/** A point on the floor: x across the room, z away from the front wall. */
export type PlanPoint = readonly [x: number, z: number]

export type Polygon = readonly PlanPoint[]

export interface FloorRect {
  x0: number
  x1: number
  z0: number
  z1: number
}

/** Half the width and depth of a rectangle's bounding box after a rotation by `rot` degrees. */
export function turnedHalves({ w, d }: { w: number; d: number }, rot: number) {
  const cos = Math.abs(Math.cos(radians(rot)))
  const sin = Math.abs(Math.sin(radians(rot)))
  return { hw: (cos * w + sin * d) / 2, hd: (sin * w + cos * d) / 2 }
}

/** The edges in order, the last one back to the first point. */
export const edgesOf = (poly: Polygon): [PlanPoint, PlanPoint][] =>
  poly.map((point, i) => [point, poly[i + 1] ?? poly[0] ?? point])

/** Even-odd rule. Of a rectangle's edges, only those with the lower x and z count as inside. */
export function pointInPoly(poly: Polygon, x: number, z: number): boolean {
  let inside = false
  let before = poly[poly.length - 1]
  for (const point of poly) {
    if (before && point[1] > z !== before[1] > z) {
      const [xi, zi] = point
      if (x < ((before[0] - xi) * (z - zi)) / (before[1] - zi) + xi) inside = !inside
    }
    before = point
  }
  return inside
}

/** Whether a footprint lies within the outline. It may touch a wall. */
export function rectInPoly(poly: Polygon, rect: FloorRect, eps = 0.000001): boolean {
  const x0 = rect.x0 + 2 * eps
  const x1 = rect.x1 - 2 * eps
  const z0 = rect.z0 + 2 * eps
  const z1 = rect.z1 - 2 * eps
  if (x1 < x0 || z1 < z0) return false
  return (
    pointInPoly(poly, x0, z0) &&
    pointInPoly(poly, x1, z0) &&
    pointInPoly(poly, x1, z1) &&
    pointInPoly(poly, x0, z1) &&
    !poly.some(([x, z]) => x0 < x && x < x1 && z0 < z && z < z1)
  )
}

/** The outline with every wall moved inwards by a margin; exact for right-angled corners. */
export function insetPoly(poly: Polygon, margin: number): PlanPoint[] {
  const normals = edgesOf(poly).map(([p, q]): PlanPoint => {
    const length = Math.hypot(q[0] - p[0], q[1] - p[1])
    return [-(q[1] - p[1]) / length, (q[0] - p[0]) / length]
  })
  return poly.map(([x, z], i) => {
    const [ax, az] = normals[i === 0 ? poly.length - 1 : i - 1] ?? [0, 0]
    const [bx, bz] = normals[i] ?? [0, 0]
    return [x + (ax + bx) * margin, z + (az + bz) * margin]
  })
}

/** The distances at which a ray crosses the outlines, in ascending order. */
function crossings(polys: readonly Polygon[], x: number, z: number, dx: number, dz: number) {
  const found: number[] = []
  for (const [p, q] of polys.flatMap(edgesOf)) {
    const ex = q[0] - p[0]
    const ez = q[1] - p[1]
    const den = dx * ez - dz * ex
    if (Math.abs(den) < 1e-12) continue
    const t = ((p[0] - x) * ez - (p[1] - z) * ex) / den
    const u = ((p[0] - x) * dz - (p[1] - z) * dx) / den
    if (t > 1e-9 && u >= 0 && u < 1) found.push(t)
  }
  return found.sort((a, b) => a - b)
}

/** How far a ray runs before it leaves the area, in units of its direction; 0 from outside. */
export function rayExit(
  polys: readonly Polygon[],
  x: number,
  z: number,
  dx: number,
  dz: number,
  inside?: (x: number, z: number) => boolean,
): number {
  const holds =
    inside ??
    ((px: number, pz: number) => polys.filter((p) => pointInPoly(p, px, pz)).length % 2 === 1)
  if (!holds(x + dx * 1e-7, z + dz * 1e-7)) return 0
  return crossings(polys, x, z, dx, dz)[0] ?? Infinity
}

export const polyArea = (poly: Polygon): number =>
  Math.abs(edgesOf(poly).reduce((sum, [p, q]) => sum + p[0] * q[1] - q[0] * p[1], 0)) / 2
