/*
 * Builds a wheel from three kinds of tube: a closed ring for the tyre, a short hub along the axle,
 * and spokes from the centre that end inside the tyre.
 */
import type { Mesh, Ring } from '../mesh'
import type { Frame } from '../space'

/** A tyre on a rim with spokes, upright in its frame, with the axle along x. */
export function wheel(
  mesh: Mesh,
  f: Frame,
  radius: number,
  width: number,
  tyre: number,
  rim: number,
  spokes = 5,
) {
  const tread = Array.from({ length: 29 }, (_, i): Ring => {
    // Step 28 returns to the angle of step 0, so the ring closes.
    const a = (i / 28) * Math.PI * 2
    return [[0, Math.sin(a) * radius * 0.8, Math.cos(a) * radius * 0.8], width / 2, radius * 0.22]
  })
  mesh.tube(f, tread, tyre, 12)
  mesh.tube(
    f,
    [
      [[-width * 0.3, 0, 0], radius * 0.16],
      [[width * 0.3, 0, 0], radius * 0.16],
    ],
    rim,
  )
  for (let i = 0; i < spokes; i++) {
    const a = (i / spokes) * Math.PI * 2
    mesh.tube(
      f,
      [
        [[0, 0, 0], radius * 0.09, width * 0.3],
        [
          [0, Math.sin(a) * radius * 0.68, Math.cos(a) * radius * 0.68],
          radius * 0.075,
          width * 0.3,
        ],
      ],
      rim,
      8,
    )
  }
}
