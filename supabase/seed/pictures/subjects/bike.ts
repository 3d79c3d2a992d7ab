/*
 * Adds a motorcycle to the mesh from tubes, balls, blocks and two wheels, facing +z. All parts
 * share one leaning frame, tubes by taking it directly and the rest through a helper that moves
 * within it, so the machine tilts as a whole. Coordinates are written as if it stood upright, and
 * materials come from the chosen paint plus a few fixed colours.
 */
import type { Ring } from '../mesh'
import { moved, ORIGIN, turned } from '../space'
import { PAINTS } from '../surfaces'

import type { Sculptor } from './sculptor'
import { wheel } from './wheel'

/** A motorcycle built around one large headlamp. */
export const bike: Sculptor = (mesh, palette, paint, name) => {
  const [main, second, accent] = PAINTS[paint]
  const body = palette.add(main, 0.95)
  // Black paint takes its accent here in place of the second colour.
  const stripe = palette.add(paint === 'black' ? accent : second, 0.8)
  const dark = palette.add('#1a1b1e', 0.35)
  const leather = palette.add('#5a3826', 0.35)
  const steel = palette.add('#b9bfc5', 0.9, { metal: 0.95 })
  const lamp = palette.add('#fff0c8', 0.5, { glow: 3 })
  // Turned about a line on the ground, so the tyres' footing stays while the top swings towards
  // -x: at 13 degrees a point 0.9 up shifts by about 0.2.
  const lean = turned(ORIGIN, 0, 0, name === 'run' ? 13 : 7)
  const at = (x: number, y: number, z: number) => moved(lean, x, y, z)
  // The axle height repeats the 0.33 handed over as the size. The fork and the mudguard also start
  // from 0.33 and 0.72, so change them together.
  wheel(mesh, at(0, 0.33, 0.72), 0.33, 0.13, dark, steel, 9)
  wheel(mesh, at(0, 0.33, -0.66), 0.33, 0.17, dark, steel, 9)
  // Everything in this loop comes in pairs, mirrored by the sign of x.
  for (const s of [-1, 1]) {
    mesh.tube(
      lean,
      [
        [[s * 0.085, 0.33, 0.72], 0.026],
        [[s * 0.08, 0.92, 0.46], 0.024],
      ],
      steel,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.11, 0.33, -0.66], 0.022],
        [[s * 0.09, 0.42, -0.08], 0.028],
      ],
      steel,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.09, 0.38, -0.55], 0.028],
        [[s * 0.1, 0.74, -0.4], 0.028],
      ],
      stripe,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.04, 0.97, 0.42], 0.016],
        [[s * 0.27, 1.03, 0.36], 0.016],
        [[s * 0.38, 0.99, 0.26], 0.016],
      ],
      steel,
      8,
    )
    // Thicker than the bar, 0.024 against 0.016, and laid along its outer end, so it covers the
    // bar as a grip.
    mesh.tube(
      lean,
      [
        [[s * 0.33, 1.005, 0.3], 0.024],
        [[s * 0.42, 0.985, 0.22], 0.024],
      ],
      dark,
      8,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.1, 0.5, 0.22], 0.03],
        [[s * 0.15, 0.26, 0.12], 0.03],
        [[s * 0.16, 0.24, -0.4], 0.042],
        [[s * 0.17, 0.3, -0.86], 0.046],
      ],
      steel,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.04, 0.8, 0.34], 0.022],
        [[s * 0.08, 0.3, 0.18], 0.022],
      ],
      dark,
      8,
    )
  }
  // Six stacked plates, dark and steel in turn, rise from 0.38 to 0.605 and narrow from 0.24 to
  // 0.2, like cooling fins.
  for (let i = 0; i < 6; i++)
    mesh.block(at(0, 0.38 + i * 0.045, 0.08), [0.24 - i * 0.008, 0.022, 0.26], i % 2 ? steel : dark)
  mesh.tube(
    lean,
    [
      [[0, 0.36, -0.14], 0.13],
      [[0, 0.4, 0.06], 0.14],
    ],
    steel,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.8, -0.12], 0.08, 0.07],
      [[0, 0.84, 0.08], 0.145, 0.11],
      [[0, 0.87, 0.3], 0.115, 0.09],
    ],
    body,
    18,
  )
  // Runs along the top of the tank, partly sunk into it, so that only a raised strip shows.
  mesh.tube(
    lean,
    [
      [[0, 0.915, -0.02], 0.03, 0.035],
      [[0, 0.955, 0.26], 0.03, 0.026],
    ],
    stripe,
    8,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.76, -0.16], 0.12, 0.055],
      [[0, 0.76, -0.42], 0.125, 0.05],
      [[0, 0.82, -0.62], 0.1, 0.045],
    ],
    leather,
    14,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.7, -0.42], 0.1, 0.04],
      [[0, 0.74, -0.8], 0.08, 0.035],
      [[0, 0.64, -0.98], 0.06, 0.02],
    ],
    body,
    12,
  )
  mesh.ball(at(0, 0.69, -0.97), [0.05, 0.03, 0.02], palette.add('#ff2a1c', 0.5, { glow: 2 }))
  mesh.tube(
    lean,
    Array.from({ length: 7 }, (_, i): Ring => {
      // Angle around the front axle, from 0.5 to 2.3 radians, or about 29 to 132 degrees. The
      // radius of 0.375 leaves 0.045 of room above the tyre's 0.33. The first ring lands at y
      // 0.51, z 1.05, ahead of the wheel's top, and the last at y 0.61, z 0.47, behind it.
      const a = 0.5 + i * 0.3
      return [[0, 0.33 + Math.sin(a) * 0.375, 0.72 + Math.cos(a) * 0.375], 0.08, 0.014]
    }),
    body,
    10,
  )
  mesh.ball(at(0, 0.9, 0.55), [0.115, 0.115, 0.1], steel)
  // Smaller than the housing but set 0.045 further forward, so it stands out in front, at 0.665
  // against 0.65, and leaves a steel rim around it.
  mesh.ball(at(0, 0.9, 0.595), [0.095, 0.095, 0.07], lamp)
  return { lift: 0 }
}
