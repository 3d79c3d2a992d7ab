/*
 * Collects triangles for simple bodies in plain number lists that grow with each call. The shape
 * builders compute points and normals in a frame's own coordinates, carry them into the scene with
 * that frame, and all end in triangle, many of them by way of a grid. Rounded shapes supply
 * normals of their own for smooth shading, while blocks and plates leave them out and look
 * faceted. Finished meshes can be put into one another and raised.
 */
import { add, cross, direct, ORIGIN, place, scale, subtract, unit } from './space'
import type { Frame, Vector } from './space'

/** A round of a tube: its middle and its half widths. */
export type Ring = [at: Vector, radius: number, depth?: number]

/** Triangles with a normal at each corner and one surface each. */
export class Mesh {
  /**
   * Nine numbers per triangle, three for each corner, and the normals run in step with them. The
   * surfaces hold one number per triangle, so the three lists must grow together.
   */
  readonly points: number[] = []
  readonly normals: number[] = []
  readonly surfaces: number[] = []

  triangle(
    a: Vector,
    b: Vector,
    c: Vector,
    surface: number,
    na?: Vector,
    nb?: Vector,
    nc?: Vector,
  ) {
    // Without normals, the order of the corners decides the direction: a, b, c run anticlockwise
    // seen from the front. Corners without a normal of their own share the first one.
    const flat = na ?? unit(cross(subtract(b, a), subtract(c, a)))
    this.points.push(...a, ...b, ...c)
    this.normals.push(...flat, ...(nb ?? flat), ...(nc ?? flat))
    this.surfaces.push(surface)
  }

  /** A grid of points; without normals each cell is flat. */
  private grid(points: Vector[][], surface: number, normals?: Vector[][]) {
    for (let i = 0; i + 1 < points.length; i++) {
      const [near, far] = [points[i]!, points[i + 1]!]
      for (let j = 0; j + 1 < near.length; j++) {
        const [a, b, c, d] = [near[j]!, near[j + 1]!, far[j + 1]!, far[j]!]
        if (normals) {
          const [na, nb] = [normals[i]![j]!, normals[i]![j + 1]!]
          const [nc, nd] = [normals[i + 1]![j + 1]!, normals[i + 1]![j]!]
          this.triangle(a, b, c, surface, na, nb, nc)
          this.triangle(a, c, d, surface, na, nc, nd)
        } else {
          this.triangle(a, b, c, surface)
          this.triangle(a, c, d, surface)
        }
      }
    }
  }

  /** `keeps` leaves out parts: it gets the direction from the middle. */
  ball(f: Frame, [w, h, d]: Vector, surface: number, keeps?: (towards: Vector) => boolean) {
    // Partly left out balls get a finer grid, because the edge of the hole follows its cells.
    const steps = keeps ? 28 : Math.max(w, h, d) > 0.12 ? 20 : 12
    const point = (i: number, j: number): Vector => {
      const [up, round] = [(Math.PI * i) / steps, (2 * Math.PI * j) / steps]
      return [Math.sin(up) * Math.cos(round), Math.cos(up), -Math.sin(up) * Math.sin(round)]
    }
    for (let i = 0; i < steps; i++) {
      for (let j = 0; j < steps; j++) {
        const corners = [
          point(i, j),
          point(i + 1, j),
          point(i + 1, j + 1),
          point(i, j + 1),
        ] as const
        // A cell goes as soon as one of its corners is refused, so nothing reaches beyond the
        // wanted part.
        if (keeps && !corners.every(keeps)) continue
        const [a, b, c, e] = corners.map((n) => place(f, [n[0] * w, n[1] * h, n[2] * d]))
        // Normals of a stretched ball are divided by the half widths, not multiplied. For a flat
        // one of 0.2 by 0.1, the direction halfway up then leans more towards the top, as its
        // surface does.
        const [na, nb, nc, ne] = corners.map((n) => unit(direct(f, [n[0] / w, n[1] / h, n[2] / d])))
        // At the poles two corners of a cell fall together, so one of its triangles would have no
        // area: the second in the first row, the first in the last.
        if (i + 1 < steps) this.triangle(a!, b!, c!, surface, na, nb, nc)
        if (i > 0) this.triangle(a!, c!, e!, surface, na, nc, ne)
      }
    }
  }

  /** A round body along a path, with round ends where the radius ends above zero. */
  tube(f: Frame, path: Ring[], surface: number, sides = 12) {
    const rings = withRoundEnds(path)
    const points: Vector[][] = []
    const normals: Vector[][] = []
    // Carried on from ring to ring, so that the cross sections follow the path's bends without
    // twisting.
    let side: Vector = [1, 0, 0]
    rings.forEach(([at, radius, depth = radius], i) => {
      const before = rings[Math.max(i - 1, 0)]!
      const after = rings[Math.min(i + 1, rings.length - 1)]!
      const along = unit(subtract(after[0], before[0]))
      const front = unit(cross(side, along))
      // The parts of a unit vector add up to at least 1, so this fails only where side runs along
      // the path and the cross product vanishes. The earlier side is then kept.
      if (Math.abs(front[0]) + Math.abs(front[1]) + Math.abs(front[2]) > 0.5) {
        side = unit(cross(along, front))
      }
      const reach = Math.hypot(...subtract(after[0], before[0])) || 1
      // Tilts the normals along the path where the tube narrows: from 0.3 to 0.1 over a length of
      // 0.4 the slope is 0.5.
      const slope = (before[1] - after[1]) / reach
      // One point more than there are sides: the last repeats the first and closes the tube.
      const round = Array.from({ length: sides + 1 }, (_, j): [Vector, Vector] => {
        const angle = (2 * Math.PI * j) / sides
        const [c, s] = [Math.cos(angle), Math.sin(angle)]
        // As with the ball, the normal of an oval cross section divides by the half widths. A
        // width of 0 counts as 1 to avoid a division by zero.
        const out = add(scale(side, c / (radius || 1)), scale(front, s / (depth || 1)))
        return [
          place(f, add(at, add(scale(side, c * radius), scale(front, s * depth)))),
          unit(direct(f, add(unit(out), scale(along, slope)))),
        ]
      })
      points.push(round.map(([point]) => point))
      normals.push(round.map(([, normal]) => normal))
    })
    this.grid(points, surface, normals)
  }

  /** A round body along the frame's own height: where, and how wide it is there. */
  rod(f: Frame, heights: number[], radii: number[], surface: number, sides?: number) {
    this.tube(
      f,
      heights.map((height, i): Ring => [[0, height, 0], radii[i]!]),
      surface,
      sides,
    )
  }

  /** A turned body: `[radius, height]` from top to bottom. */
  lathe(f: Frame, profile: [number, number][], surface: number, sides = 24, waves = 0) {
    const points = profile.map(([radius, height], i) =>
      Array.from({ length: sides + 1 }, (_, j): Vector => {
        const angle = (2 * Math.PI * j) / sides
        // Nine folds that deepen towards the bottom. With waves 0.1, the third of four points
        // varies by 0.1 * 2 / 4, or 5%.
        const r = radius * (1 + waves * (i / profile.length) * Math.cos(angle * 9))
        return [Math.cos(angle) * r, height, -Math.sin(angle) * r]
      }),
    )
    const normals = points.map((ring, i) =>
      ring.map((point, j) => {
        const above = points[Math.max(i - 1, 0)]![j]!
        const below = points[Math.min(i + 1, points.length - 1)]![j]!
        // Wrapping round gives the first and the repeated last point the same neighbours, so no
        // seam shows in the shading.
        const next = ring[(j + 1) % sides]!
        const last = ring[(j + sides - 1) % sides]!
        return unit(direct(f, cross(subtract(below, above), subtract(next, last))))
      }),
    )
    this.grid(
      points.map((ring) => ring.map((point) => place(f, point))),
      surface,
      normals,
    )
  }

  /** A block with cut edges around the frame's middle; `top` narrows its upper side. */
  block(
    f: Frame,
    size: Vector,
    surface: number,
    { cut = 0.12, top = [1, 1] as [number, number] } = {},
  ) {
    const [w, h, d] = scale(size, 0.5)
    // The cut is a share of the shortest side: a block of 0.7 by 0.1 by 0.5 with the usual 0.12
    // loses 0.012 at its edges.
    const edge = Math.min(w, h, d) * 2 * cut
    // Each corner of the block becomes three points, one per adjoining face. The axis names the
    // face on which the point lies at full extent; along the other two it is drawn in by the cut.
    const corner = (x: number, y: number, z: number, axis: number): Vector => {
      const [narrowX, narrowZ] = y > 0 ? top : [1, 1]
      return place(f, [
        x * (w * narrowX - (axis === 0 ? 0 : edge)),
        y * (h - (axis === 1 ? 0 : edge)),
        z * (d * narrowZ - (axis === 2 ? 0 : edge)),
      ])
    }
    const quad = (a: Vector, b: Vector, c: Vector, e: Vector) => {
      this.triangle(a, b, c, surface)
      this.triangle(a, c, e, surface)
    }
    for (const s of [-1, 1]) {
      // Opposite sides are mirror images, which would reverse the order of their corners; turning
      // the list round keeps both facing outwards.
      const order = <T>(list: [T, T, T, T]): [T, T, T, T] =>
        s > 0 ? list : [list[3], list[2], list[1], list[0]]
      quad(
        ...order([
          corner(s, -1, 1, 0),
          corner(s, -1, -1, 0),
          corner(s, 1, -1, 0),
          corner(s, 1, 1, 0),
        ]),
      )
      quad(
        ...order([
          corner(-1, s, 1, 1),
          corner(1, s, 1, 1),
          corner(1, s, -1, 1),
          corner(-1, s, -1, 1),
        ]),
      )
      quad(
        ...order([
          corner(-1, -1, s, 2),
          corner(1, -1, s, 2),
          corner(1, 1, s, 2),
          corner(-1, 1, s, 2),
        ]),
      )
      // The slanted strips along the twelve edges, and below them the eight small triangles at the
      // corners. With a cut of 0 they are still added but have no area.
      for (const t of [-1, 1]) {
        const even = <T>(list: [T, T, T, T]): [T, T, T, T] =>
          s * t > 0 ? list : [list[3], list[2], list[1], list[0]]
        quad(
          ...even([
            corner(s, t, 1, 0),
            corner(s, t, -1, 0),
            corner(s, t, -1, 1),
            corner(s, t, 1, 1),
          ]),
        )
        quad(
          ...even([
            corner(1, s, t, 1),
            corner(-1, s, t, 1),
            corner(-1, s, t, 2),
            corner(1, s, t, 2),
          ]),
        )
        quad(
          ...even([
            corner(s, 1, t, 2),
            corner(s, -1, t, 2),
            corner(s, -1, t, 0),
            corner(s, 1, t, 0),
          ]),
        )
        for (const u of [-1, 1]) {
          const [a, b, c] = [corner(s, t, u, 0), corner(s, t, u, 1), corner(s, t, u, 2)]
          if (s * t * u > 0) this.triangle(a, b, c, surface)
          else this.triangle(a, c, b, surface)
        }
      }
    }
  }

  /** A plate cut along an outline, seen from the front; the outline has to be round about its middle. */
  plate(f: Frame, outline: [number, number][], thick: number, surface: number, cut = 0.35) {
    // The average of the outline's points. Both faces are fans of triangles from here, which would
    // overlap if the outline folded back behind itself.
    const middle = scale(
      outline.reduce<Vector>((sum, [x, y]) => add(sum, [x, y, 0]), [0, 0, 0]),
      1 / outline.length,
    )
    const ring = (shrink: number, z: number) =>
      [...outline, outline[0]!].map(([x, y]): Vector => [
        middle[0] + (x - middle[0]) * shrink,
        middle[1] + (y - middle[1]) * shrink,
        z,
      ])
    const inner = 1 - cut
    // Only the middle layer has the full outline; front and back are drawn in to 65% with the
    // usual cut, so the plate tapers to a sharp rim.
    const layers = [ring(inner, thick / 2), ring(1, 0), ring(inner, -thick / 2)].map((points) =>
      points.map((point) => place(f, point)),
    )
    this.grid([...layers].reverse(), surface)
    for (const [layer, z] of [
      [layers[0]!, thick / 2],
      [[...layers[2]!].reverse(), -thick / 2],
    ] as const) {
      const centre = place(f, [middle[0], middle[1], z])
      for (let i = 0; i + 1 < layer.length; i++)
        this.triangle(centre, layer[i]!, layer[i + 1]!, surface)
    }
  }

  /** A cloth between rows of points, seen from both sides. */
  cloth(f: Frame, rows: Vector[][], surface: number) {
    const normals = rows.map((row, i) =>
      row.map((point, j) => {
        // Where a neighbouring row is shorter, the point stands in for its missing neighbour. One
        // layer is enough for both sides, because shading turns normals towards the viewer.
        const up = rows[Math.max(i - 1, 0)]![j] ?? point
        const down = rows[Math.min(i + 1, rows.length - 1)]![j] ?? point
        const [left, right] = [row[Math.max(j - 1, 0)]!, row[Math.min(j + 1, row.length - 1)]!]
        return unit(direct(f, cross(subtract(down, up), subtract(right, left))))
      }),
    )
    this.grid(
      rows.map((row) => row.map((point) => place(f, point))),
      surface,
      normals,
    )
  }

  /** Puts another mesh in, as it stands in the frame. */
  put(other: Mesh, f: Frame = ORIGIN) {
    const at = (list: number[], i: number): Vector => [list[i]!, list[i + 1]!, list[i + 2]!]
    for (let i = 0; i < other.points.length; i += 3) {
      this.points.push(...place(f, at(other.points, i)))
      // Normals only turn with the frame and don't move with it.
      this.normals.push(...unit(direct(f, at(other.normals, i))))
    }
    // One at a time, since spreading a very long list into push can exceed the limit on arguments.
    for (const surface of other.surfaces) this.surfaces.push(surface)
  }

  raise(by: number) {
    for (let i = 1; i < this.points.length; i += 3) this.points[i] = this.points[i]! + by
  }

  lowest(): number {
    // An empty mesh gives Infinity. Raising a mesh by the negated result stands it on height 0.
    let low = Infinity
    for (let i = 1; i < this.points.length; i += 3) low = Math.min(low, this.points[i]!)
    return low
  }
}

function withRoundEnds(path: Ring[]): Ring[] {
  const end = (last: Ring, next: Ring): Ring[] => {
    const [at, radius, depth = radius] = last
    // Ends this thin already look pointed and stay as they are.
    if (radius < 0.004) return [last]
    const out = unit(subtract(at, next[0]))
    const least = Math.min(radius, depth)
    // Reach and width trace a quarter circle: 0.92 and 0.39, or 0.7 and 0.71, have squares adding
    // up to about 1. An end of radius 0.1 therefore grows 0.1 longer.
    return [1, 0.92, 0.7, 0.38].map((reach, i): Ring => {
      const width = [0.001, 0.39, 0.71, 0.92][i]!
      return [add(at, scale(out, reach * least)), radius * width, depth * width]
    })
  }
  const first = end(path[0]!, path[1]!)
  const last = end(path.at(-1)!, path.at(-2)!)
  // The cap's rings run from the tip inwards, so the path's own ring follows them; the far end is
  // reversed to run outwards. A plain path of two rings becomes ten.
  const rounded = (rings: Ring[], own: Ring) => (rings.length > 1 ? [...rings, own] : rings)
  return [
    ...rounded(first, path[0]!),
    ...path.slice(1, -1),
    ...rounded(last, path.at(-1)!).reverse(),
  ]
}
