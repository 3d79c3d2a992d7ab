/*
 * Builds five outdoor backdrops by adding plain solids to the caller's mesh. Colours are
 * registered with the palette, and what add returns is passed on to the mesh calls as the surface.
 * The ground is taken as y = 0 and distance grows towards negative z, with the middle kept low or
 * open in several sets. Where random is passed in, places, sizes and some colours are drawn from
 * it in statement order, so moving or adding a draw changes what later ones receive.
 */
import type { Random } from '../random'

import type { Mesh } from './mesh'
import { moved, ORIGIN, scale, standing, turned, type Vector } from './space'
import type { Palette } from './surfaces'

export function brokenWalls(mesh: Mesh, palette: Palette, random: Random) {
  const stone = palette.add('#8b8075', 0.05, { pattern: 'stone' })
  const dark = palette.add('#5e564e', 0.05, { pattern: 'stone' })
  const iron = palette.add('#4a3a30', 0.3)
  for (let i = 0; i < 12; i++) {
    const x = (i - 5.5) * 1.25
    // The two middle blocks, at x = -0.625 and 0.625, get half the drawn height, 0.25 to 2, which
    // leaves a dip in the centre of the wall.
    const high = random.between(0.5, 4) * (Math.abs(x) < 1.6 ? 0.5 : 1)
    const z = random.between(-6.5, -3.2)
    const f = turned(standing([x, high / 2, z]), 0, random.between(-16, 16), random.between(-4, 4))
    mesh.block(f, [random.between(0.9, 1.7), high, 0.5], i % 2 ? stone : dark, {
      cut: 0.08,
      top: [random.between(0.5, 1), 0.9],
    })
  }
  // An arch still stands.
  for (let i = 0; i <= 10; i++) {
    // Eleven steps sweep 0 to 180 degrees, so the ends land at x = 1.3 and x = -2.1 with y = 2,
    // right over the two pillars placed after the loop.
    const a = (i / 10) * Math.PI
    const f = turned(
      standing([Math.cos(a) * 1.7 - 0.4, 2 + Math.sin(a) * 1.5, -4.6]),
      0,
      0,
      (a * 180) / Math.PI,
    )
    if (i !== 7) mesh.block(f, [0.5, 0.52, 0.6], stone, { cut: 0.1 })
  }
  for (const x of [-2.1, 1.3]) mesh.block(standing([x, 1, -4.6]), [0.55, 2.1, 0.6], dark)
  for (let i = 0; i < 60; i++) {
    const size = random.between(0.03, 0.26) ** 1.1
    // A minimum distance of 0.75 keeps the rubble off the spot around x = 0, z = -0.6.
    const away = random.between(0.75, 3.4)
    const a = random.between(0, 6.28)
    const f = turned(
      standing([Math.cos(a) * away, size * 0.3, Math.sin(a) * away - 0.6]),
      random.between(0, 90),
      random.between(0, 90),
    )
    mesh.block(f, [size * 1.5, size, size * 1.2], i % 3 ? stone : dark, { cut: 0.2 })
  }
  for (const s of [-1, 1]) {
    mesh.tube(
      ORIGIN,
      [
        [[s * 1.6, 0, -1.7], 0.02],
        [[s * 1.7, 0.8, -1.8], 0.02],
        [[s * 1.45, 1.25, -1.7], 0.018],
      ],
      iron,
      6,
    )
  }
}

export function streets(mesh: Mesh, palette: Palette, random: Random) {
  const colors = ['#242a38', '#2d2a33', '#1e2632', '#332f30'].map((hex) =>
    palette.add(hex, 0.2, { pattern: 'windows' }),
  )
  for (let i = 0; i < 26; i++) {
    // Even numbers fill the front row and odd ones the back, so i = 4 and i = 5 share column 2 and
    // its base x of -8.8.
    const row = i % 2
    const x = (Math.floor(i / 2) - 6) * 2.2 + random.between(-0.4, 0.4)
    const z = row ? -15 : -8.5 - Math.abs(x) * 0.2
    // Front houses within 2 of the centre shrink to 0.35 of their height, 0.7 to 2.275, so the
    // taller back row, 3 to 9.75, shows above them.
    const high = random.between(2, 6.5) * (row ? 1.5 : 1) * (Math.abs(x) < 2 && !row ? 0.35 : 1)
    mesh.block(
      standing([x, high / 2, z]),
      [random.between(1.4, 2.1), high, 1.6],
      random.pick(colors),
      { cut: 0.01 },
    )
  }
  for (const [x, hex] of [
    [-3.1, '#ff4f8a'],
    [3.4, '#4ad8ff'],
    [1.9, '#ffb347'],
  ] as const) {
    const sign = palette.add(hex, 0.2, { glow: 1.8 })
    mesh.block(standing([x, random.between(1.4, 2.6), -7.3]), [0.34, 1.3, 0.1], sign)
  }
  const kerb = palette.add('#5a5d63', 0.1)
  mesh.block(standing([0, 0.05, -4.6]), [30, 0.12, 1.6], kerb, { cut: 0.1 })
}

export function trees(mesh: Mesh, palette: Palette, random: Random, isSnowy: boolean) {
  const bark = palette.add(isSnowy ? '#5a4c44' : '#6b5138', 0.05, { pattern: 'bark' })
  const leaves = (isSnowy ? ['#5f7a78', '#4f6a70'] : ['#5c8238', '#78983f', '#426b35']).map((hex) =>
    palette.add(hex, 0.15, { soft: 0.5, pattern: 'stone' }),
  )
  const white = palette.add('#eef3fa', 0.1)
  for (let i = 0; i < 17; i++) {
    const x = (i - 8) * 1.15 + random.between(-0.5, 0.5)
    // Trees near the centre line move 2 further back, to between -11 and -5.4, which opens a
    // clearing in front.
    const z = random.between(-9, -3.4) - (Math.abs(x) < 1.2 ? 2 : 0)
    const at = standing([x, 0, z])
    if (isSnowy) {
      const high = random.between(2, 4.4)
      mesh.rod(at, [0, high * 0.4], [0.1, 0.08], bark)
      for (let k = 0; k < 4; k++) {
        // Tiers climb while they narrow: with high = 3 they sit at y 0.6, 1.2, 1.8 and 2.4 with
        // widths 0.9, 0.72, 0.54 and 0.36.
        const y = high * (0.2 + k * 0.2)
        const wide = high * (0.3 - k * 0.06)
        mesh.lathe(
          moved(at, 0, y, 0),
          [
            [0.02, high * 0.3],
            [wide * 0.5, high * 0.12],
            [wide, 0],
          ],
          leaves[k % 2]!,
          14,
        )
        mesh.lathe(
          moved(at, 0, y + 0.05, 0),
          [
            [0.01, high * 0.3],
            [wide * 0.36, high * 0.15],
          ],
          white,
          14,
        )
      }
    } else {
      mesh.tube(
        at,
        [
          [[0, -0.1, 0], 0.26],
          [[random.between(-0.2, 0.2), 3, 0], 0.17],
          [[random.between(-0.4, 0.4), 7, 0], 0.12],
        ],
        bark,
      )
      for (let k = 0; k < 3; k++) {
        const size = random.between(0.4, 1)
        mesh.ball(
          moved(at, random.between(-1, 1), random.pick([0.2, 4.2, 5]), random.between(-0.6, 0.6)),
          [size, size * 0.7, size],
          random.pick(leaves),
        )
      }
    }
  }
  for (let i = 0; i < 130; i++) {
    const a = random.between(0, 6.28)
    const away = random.between(0.6, 3.2)
    const at = standing([Math.cos(a) * away, 0, Math.sin(a) * away - 0.4])
    if (isSnowy) {
      // Only the first 26 passes leave a snow mound, yet all 130 draw an angle and a distance, so
      // shortening the loop would alter the rocks that follow.
      if (i < 26)
        mesh.ball(
          at,
          [random.between(0.05, 0.34), random.between(0.03, 0.1), random.between(0.05, 0.24)],
          white,
        )
    } else {
      const tip: Vector = [
        random.between(-0.09, 0.09),
        random.between(0.08, 0.26),
        random.between(-0.06, 0.06),
      ]
      mesh.tube(
        at,
        [
          [[0, 0, 0], 0.008],
          [scale(tip, 0.6), 0.006],
          [tip, 0.001],
        ],
        random.pick(leaves),
        4,
      )
    }
  }
  const rock = palette.add(isSnowy ? '#77808c' : '#7a786c', 0.05, { pattern: 'stone' })
  for (const s of [-1, 1])
    mesh.ball(
      standing([s * random.between(1, 1.7), 0, random.between(-1.6, -0.5)]),
      [0.34, 0.24, 0.28],
      rock,
    )
}

export function dunes(mesh: Mesh, palette: Palette, random: Random) {
  const sand = palette.add('#cf9c64', 0.05)
  const rock = palette.add('#9c6a48', 0.05, { pattern: 'stone' })
  for (let i = 0; i < 9; i++) {
    mesh.ball(
      standing([(i - 4) * 3.6, -0.2, random.between(-17, -9)]),
      [random.between(2.5, 5), random.between(0.6, 1.9), 2.4],
      sand,
    )
  }
  for (let i = 0; i < 4; i++) {
    // The sign is drawn apart from the distance, so rocks land on either side but not within 2.2
    // of the centre.
    const x = random.pick([-1, 1]) * random.between(2.2, 7)
    mesh.block(
      turned(standing([x, 0.9, random.between(-9, -5)]), 0, random.between(0, 40)),
      [1.2, random.between(1.4, 4), 1],
      rock,
      { cut: 0.2, top: [0.6, 0.6] },
    )
  }
  for (let i = 0; i < 26; i++) {
    const size = random.between(0.015, 0.09)
    mesh.ball(
      standing([random.between(-2.4, 2.4), 0, random.between(-2.2, 1.2)]),
      [size * 1.4, size, size],
      rock,
    )
  }
}

export function sea(mesh: Mesh, palette: Palette) {
  const water = palette.add('#3f6f86', 0.85)
  const foam = palette.add('#f4f6f4', 0.1)
  // With a depth of 38 around z = -22.6 the water ends at z = -3.6, close to the first foam line
  // at -3.5.
  mesh.block(standing([0, 0.0, -22.6]), [90, 0.04, 38], water, { cut: 0 })
  for (let row = 0; row < 4; row++) {
    const z = -3.5 - row * 1.5
    // The row * 2 term shifts each wave so the foam lines don't run parallel, and the radius stays
    // above zero: row 3 varies between 0.012 and 0.052.
    mesh.tube(
      ORIGIN,
      Array.from({ length: 60 }, (_, i) => [
        [(i - 30) * 0.5, 0.02, z + Math.sin(i * 0.5 + row * 2) * 0.16],
        0.05 - row * 0.006 + 0.02 * Math.sin(i * 1.7),
      ]),
      foam,
      6,
    )
  }
  const rock = palette.add('#4b4a4c', 0.3, { pattern: 'stone' })
  for (const [x, z, size] of [
    [-4.6, -9, 1.3],
    [-3.2, -8, 0.6],
    [5.2, -12, 1.9],
  ] as const) {
    mesh.block(turned(standing([x, size * 0.4, z]), 8, 30, 6), [size * 1.4, size, size], rock, {
      cut: 0.2,
      top: [0.6, 0.6],
    })
  }
}
