/*
 * Builds a sports car from simple solids: first the long body shells, then the paired fittings and
 * wheels, then nose and tail. Each colour is registered in the palette, and the number that comes
 * back is handed to the shapes as their surface. The shells are side profiles given a width, while
 * paired parts are placed twice with a sign of -1 or 1. The pose changes only the glow of the
 * lamps, and chance decides only one small plate.
 */
import { moved, ORIGIN, standing, turned } from '../space'
import { PAINTS } from '../surfaces'

import type { Sculptor } from './sculptor'
import { wheel } from './wheel'

/** A small sports car of no known make, longer than high, facing +z. */
export const car: Sculptor = (mesh, palette, paint, name, random) => {
  const [main, second, accent] = PAINTS[paint]
  const body = palette.add(main, 0.95)
  const stripe = palette.add(second, 0.9)
  const glass = palette.add('#11161c', 1)
  const dark = palette.add('#17181a', 0.35)
  const chrome = palette.add('#cfd4d8', 0.95, { metal: 0.95 })
  const lamp = palette.add('#fff3d0', 0.5, { glow: name === 'run' ? 3.2 : 1.2 })
  const tail = palette.add('#ff2a1c', 0.5, { glow: 1.6 })
  // Turns the drawing plane so that a profile's x runs along the car's length and its y starts 0.3
  // above the ground. The windscreen foot [0.72, 0.22] thus lands at height 0.52 and z 0.72, where
  // the front pillars below begin; move one and the other must follow.
  const side = turned(standing([0, 0.3, 0]), 0, -90)
  const shell = (points: [number, number][], width: number, surface: number, cut = 0.1, y = 0) =>
    mesh.plate(moved(side, 0, y, 0), points, width, surface, cut)

  shell(
    [
      [-1.02, -0.1],
      [-1.05, 0.02],
      [-0.98, 0.13],
      [-0.55, 0.2],
      [-0.2, 0.24],
      [0.45, 0.25],
      [0.86, 0.24],
      [1.02, 0.16],
      [1.04, -0.04],
      [0.98, -0.12],
    ],
    0.86,
    body,
    0.05,
  )
  shell(
    [
      [-0.98, -0.16],
      [0.98, -0.16],
      [0.98, -0.06],
      [-0.98, -0.06],
    ],
    0.84,
    dark,
    0.03,
  )
  shell(
    [
      [-0.36, 0.2],
      [-0.1, 0.47],
      [0.3, 0.5],
      [0.72, 0.22],
    ],
    0.68,
    glass,
    0.16,
  )
  // The roof panel overlaps the top of the glass but is narrower, 0.54 against 0.68, so glass
  // still shows along both sides.
  shell(
    [
      [-0.1, 0.455],
      [0, 0.5],
      [0.26, 0.515],
      [0.36, 0.47],
    ],
    0.54,
    body,
    0.18,
  )
  for (const s of [-1, 1]) {
    mesh.tube(
      ORIGIN,
      [
        [[s * 0.34, 0.52, 0.71], 0.017],
        [[s * 0.3, 0.795, 0.3], 0.017],
      ],
      body,
      8,
    )
    mesh.tube(
      ORIGIN,
      [
        [[s * 0.3, 0.765, -0.1], 0.018],
        [[s * 0.34, 0.5, -0.37], 0.022],
      ],
      body,
      8,
    )
    mesh.ball(standing([s * 0.46, 0.56, 0.26]), [0.05, 0.032, 0.036], body)
    mesh.ball(standing([s * 0.29, 0.36, 0.985]), [0.095, 0.056, 0.04], lamp)
    // A lathe turns its profile round the frame's y axis, so the quarter turn points that axis
    // forward and the profile becomes a ring round the lamp.
    mesh.lathe(
      turned(standing([s * 0.29, 0.36, 0.98]), 90),
      [
        [0.098, 0.03],
        [0.108, 0.01],
      ],
      chrome,
    )
    mesh.block(standing([s * 0.29, 0.42, -1.03]), [0.2, 0.05, 0.03], tail)
    mesh.tube(
      ORIGIN,
      [
        [[s * 0.2, 0.19, -1.0], 0.028],
        [[s * 0.2, 0.19, -1.08], 0.028],
      ],
      chrome,
      10,
    )
    for (const z of [0.63, -0.62]) {
      // Dark arches, then the wheels in them.
      mesh.tube(
        ORIGIN,
        [
          [[s * 0.3, 0.215, z], 0.245],
          [[s * 0.436, 0.215, z], 0.245],
        ],
        dark,
        28,
      )
      // The hub height and the size passed on are both 0.205, so the tyre just reaches the ground
      // at 0. Change them together.
      wheel(
        mesh,
        turned(standing([s * 0.4, 0.205, z]), 0, s > 0 && z > 0 ? 12 : 0),
        0.205,
        0.15,
        dark,
        chrome,
      )
    }
    mesh.block(standing([s * 0.09, 0.545, 0.5]), [0.055, 0.012, 0.86], stripe, { cut: 0.3 })
    mesh.block(standing([s * 0.43, 0.44, -0.02]), [0.012, 0.014, 1.1], chrome)
    for (const z of [0.34, -0.3])
      mesh.block(standing([s * 0.43, 0.36, z]), [0.008, 0.26, 0.01], dark)
    mesh.block(standing([s * 0.435, 0.4, -0.2]), [0.02, 0.018, 0.09], chrome)
  }
  mesh.block(standing([0, 0.25, 1.03]), [0.44, 0.07, 0.05], dark)
  mesh.block(standing([0, 0.2, 1.06]), [0.72, 0.035, 0.05], chrome)
  mesh.block(standing([0, 0.62, -0.96]), [0.78, 0.025, 0.14], palette.add(accent, 0.8))
  for (const s of [-1, 1]) mesh.block(standing([s * 0.28, 0.57, -0.96]), [0.03, 0.09, 0.08], dark)
  // This is the single draw from random in this function, made after everything else is placed.
  if (random() < 0.5) mesh.block(turned(standing([0, 0.3, 1.075]), 4), [0.2, 0.06, 0.01], stripe)
  return { lift: 0 }
}
