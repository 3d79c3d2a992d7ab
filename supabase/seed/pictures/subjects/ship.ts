/*
 * Builds a vessel along the z axis, nose forward, in one frame that is level on its stand and
 * tilted in flight. The details are drawn from the design stream by the same calls in each pose,
 * so the ship keeps its look between shots; the random stream is read just for the roll in flight.
 */
import { moved, ORIGIN, standing, turned } from '../space'
import { PAINTS } from '../surfaces'

import type { Sculptor } from './sculptor'

/** A long ship of plates and pipes; at rest it hangs on a stand. */
export const ship: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const hull = palette.add(main, 0.3, { pattern: 'panels' })
  const plate = palette.add(second, 0.3, { pattern: 'panels' })
  const dark = palette.add('#34373d', 0.4)
  const mark = palette.add(accent, 0.35)
  const port = palette.add('#ffe2a0', 0.3, { glow: 2.2 })
  const fire = palette.add(design.pick(['#6fc8ff', '#ffab5c', '#9f8bff']), 0.3, { glow: 4 })
  const high = 1
  const f =
    name === 'stand'
      ? standing([0, high, 0])
      : turned(standing([0, high, 0]), -7, 0, random.between(-16, 16))
  const box = (
    x: number,
    y: number,
    z: number,
    size: [number, number, number],
    surface: number,
    top: [number, number] = [1, 1],
  ) => mesh.block(moved(f, x, y, z), size, surface, { cut: 0.12, top })

  mesh.tube(
    f,
    [
      [[0, 0, 1.35], 0.03, 0.02],
      [[0, 0, 1.0], 0.13, 0.08],
      [[0, 0, 0.3], 0.2, 0.13],
      [[0, 0, -0.7], 0.25, 0.16],
    ],
    hull,
    8,
  )
  box(0, 0.1, -0.1, [0.26, 0.14, 1.1], plate, [0.6, 0.85])
  box(0, 0.22, -0.42, [0.16, 0.15, 0.34], hull, [0.7, 0.7])
  box(0, 0.33, -0.46, [0.26, 0.06, 0.14], plate, [0.9, 0.7])
  box(0, 0.335, -0.385, [0.2, 0.018, 0.01], port)
  mesh.tube(
    f,
    [
      [[0, 0.35, -0.5], 0.008],
      [[0, 0.62, -0.56], 0.003],
    ],
    dark,
    6,
  )
  box(0, -0.14, -0.2, [0.18, 0.12, 0.7], dark, [1.4, 1.1])
  for (const s of [-1, 1]) {
    // The quarter turn lays the outline flat, so its second number runs along the ship: 0.34 lands
    // at z = -0.02. The tip reaches x = 0.76, close to the pod at 0.74.
    const wing = turned(moved(f, s * 0.2, 0, -0.36), 90, 0, 0)
    mesh.plate(
      wing,
      [
        [0, 0.34],
        [s * 0.52, -0.1],
        [s * 0.56, -0.34],
        [0, -0.28],
      ],
      0.05,
      plate,
      0.15,
    )
    box(s * 0.5, 0, -0.12, [0.035, 0.04, 0.56], mark)
    box(s * 0.74, 0, -0.2, [0.07, 0.1, 0.52], hull, [0.7, 0.8])
    for (const y of [-0.07, 0.09]) {
      mesh.tube(
        f,
        [
          [[s * 0.15, y, -0.6], 0.075],
          [[s * 0.15, y, -0.98], 0.09],
        ],
        dark,
        16,
      )
      mesh.ball(moved(f, s * 0.15, y, -1.065), [0.07, 0.07, 0.03], fire)
    }
    // Drawn afresh for each side, so the two flanks do not mirror each other.
    for (let i = 0; i < 16; i++) {
      const z = design.between(-0.62, 0.7)
      // Follows the taper of the bow: 0.2 up to z = 0, then down to 0.137 at z = 0.7, or the front
      // details would stand off the hull.
      const narrow = 0.2 - Math.max(0, z) * 0.09
      const size = design.between(0.02, 0.07)
      box(
        s * narrow * design.between(0.55, 0.9),
        design.between(0.03, 0.1),
        z,
        [size, size * 0.7, size * 2],
        design.pick([plate, dark, hull, mark]),
      )
      if (i % 2)
        mesh.ball(
          moved(f, s * (narrow + 0.018), design.between(-0.03, 0.03), z),
          [0.009, 0.009, 0.014],
          port,
        )
    }
  }
  if (name === 'stand') {
    // The rod stands in world coordinates, which fits because the ship is level in this pose. It
    // ends at 0.88, inside the keel block that spans 0.8 to 0.92, so no gap shows.
    mesh.tube(
      ORIGIN,
      [
        [[0, 0.03, -0.1], 0.016],
        [[0, high - 0.12, -0.1], 0.016],
      ],
      palette.add('#c8ccd0', 0.9, { metal: 0.9 }),
      10,
    )
    mesh.lathe(
      ORIGIN,
      [
        [0.02, 0.06],
        [0.3, 0.04],
        [0.32, 0],
      ],
      dark,
      36,
    )
  }
  // The stand already reaches the ground, so just the flying ship asks to be raised.
  return { lift: name === 'stand' ? 0 : 0.75 }
}
