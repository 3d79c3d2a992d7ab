/*
 * Smooths a few hand-placed points with widths into a longer row of rings, using a Catmull-Rom
 * curve for the position and both widths alike. The curve passes through every given point.
 */
import type { Ring } from '../mesh'
import type { Vector } from '../space'

/** Points along a bend through the given ones. */
export function bend(points: [Vector, number, number?][], steps = 5): Ring[] {
  // Clamping repeats the first and last point, which gives the end segments the outer neighbours
  // they lack.
  const at = (i: number) => points[Math.min(points.length - 1, Math.max(0, i))]!
  // Only the last segment includes its end, so joints are not doubled: 3 points at 5 steps give 11
  // rings. Fewer than two points give none.
  return points.slice(1).flatMap((_, i) =>
    Array.from({ length: i === points.length - 2 ? steps + 1 : steps }, (_, k): Ring => {
      const t = k / steps
      const curve = (pick: (p: [Vector, number, number?]) => number) => {
        const [a, b, c, d] = [i - 1, i, i + 1, i + 2].map((n) => pick(at(n))) as [
          number,
          number,
          number,
          number,
        ]
        // At t = 0 this comes to b and at t = 1 to c.
        return (
          0.5 *
          (2 * b +
            (c - a) * t +
            (2 * a - 5 * b + 4 * c - d) * t * t +
            (3 * b - a - 3 * c + d) * t ** 3)
        )
      }
      const point: Vector = [curve((p) => p[0][0]), curve((p) => p[0][1]), curve((p) => p[0][2])]
      // The curve can swing below its points, so widths are held at 0.002 or more. A missing
      // second width takes the first.
      return [
        point,
        Math.max(
          0.002,
          curve((p) => p[1]),
        ),
        Math.max(
          0.002,
          curve((p) => p[2] ?? p[1]),
        ),
      ]
    }),
  )
}
