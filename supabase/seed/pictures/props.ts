/*
 * Builds the surroundings of a subject, either as simple solids in the caller's mesh or as lists
 * of light specks. The sets register colours with the palette and hand the results to mesh calls,
 * placing parts through frames from standing, turned and moved. Later draws from random depend on
 * how many came before, so the order of statements and arguments is part of the look. A side of 1
 * or -1 mirrors the workbench and the window. lamps, motes and rain leave the mesh alone and
 * return their specks to the caller.
 */
import type { Random } from '../random'

import type { Speck } from './lens'
import type { Mesh } from './mesh'
import { moved, ORIGIN, scale, standing, turned, type Vector } from './space'
import { linear, type Palette } from './surfaces'

/** What stands around the subject. The lens blurs most of it, so plain shapes do. */
export function wall(mesh: Mesh, palette: Palette, hex: string, z: number) {
  mesh.block(standing([0, 4, z]), [26, 9, 0.2], palette.add(hex, 0.05), { cut: 0 })
}

export function workbench(mesh: Mesh, palette: Palette, random: Random, side: number) {
  const metal = palette.add('#3c4654', 0.7, { metal: 0.4 })
  const bulb = palette.add('#ffe3b0', 0.2, { glow: 3 })
  // Multiplying by side mirrors the set: with 1 the lamp stands at x = -1.55 and the pots at 0.9
  // to 2.6, with -1 both swap over.
  const x = side * -1.55
  const z = -1.7
  mesh.lathe(
    standing([x, 0, z]),
    [
      [0.02, 0.08],
      [0.3, 0.06],
      [0.32, 0],
    ],
    metal,
  )
  mesh.tube(
    ORIGIN,
    [
      [[x, 0.05, z], 0.03],
      [[x - side * 0.35, 1.3, z], 0.03],
    ],
    metal,
  )
  // The upper arm starts at the very point where the lower one ends, so the elbow must be changed
  // in both calls.
  mesh.tube(
    ORIGIN,
    [
      [[x - side * 0.35, 1.3, z], 0.03],
      [[x + side * 0.4, 2.05, z + 0.2], 0.03],
    ],
    metal,
  )
  const shade = turned(standing([x + side * 0.5, 1.98, z + 0.25]), 18, 0, side * 24)
  mesh.lathe(
    shade,
    [
      [0.06, 0.16],
      [0.13, 0.1],
      [0.3, -0.14],
    ],
    metal,
  )
  // The bulb is placed from the shade's own frame, so it follows when the shade is moved or
  // tilted.
  mesh.ball(moved(shade, 0, -0.05, 0), [0.13, 0.12, 0.13], bulb)
  // A cutting mat, pots of paint and a few books.
  mesh.block(
    turned(standing([0.1, 0.012, 0.1]), 0, random.between(-9, 9)),
    [2.7, 0.024, 1.9],
    palette.add('#2f6b58', 0.15),
    { cut: 0.2 },
  )
  for (let i = 0; i < 8; i++) {
    const at = standing([side * random.between(0.9, 2.6), 0, random.between(-2.4, -0.9)])
    const color = palette.add(
      random.pick(['#c8402f', '#e0a33c', '#3d6fa8', '#4f8f6b', '#e8e2d6', '#7a5aa0']),
      0.5,
    )
    mesh.tube(
      at,
      [
        [[0, 0.02, 0], 0.12],
        [[0, 0.19, 0], 0.12],
      ],
      color,
    )
    mesh.tube(
      at,
      [
        [[0, 0.2, 0], 0.1],
        [[0, 0.28, 0], 0.1],
      ],
      palette.add('#f0ede6', 0.4),
    )
  }
  for (let i = 0; i < 5; i++) {
    // Books step up by 0.15 but are 0.14 thick, so 0.01 of air separates them and the random twist
    // can't make them cut into each other.
    const book = turned(standing([side * 2.1, 0.08 + i * 0.15, -2.6]), 0, random.between(-12, 12))
    mesh.block(
      book,
      [1.3, 0.14, 0.9],
      palette.add(random.pick(['#7c3b32', '#2f4a63', '#c7a45c', '#54604a', '#d9d2c4']), 0.2),
    )
  }
}

export function cabinet(mesh: Mesh, palette: Palette, random: Random) {
  const white = palette.add(random.pick(['#d9d4cb', '#b8b0a4', '#46484d', '#8a9aa0']), 0.2)
  const strip = palette.add('#fff7e8', 0.2, { glow: 2.2 })
  mesh.block(standing([0, 2, -1.9]), [9, 5, 0.1], white, { cut: 0 })
  mesh.block(standing([0, 3.1, -0.6]), [9, 0.1, 2.6], white, { cut: 0 })
  // The shelf's underside is at 3.05 and the strip tops out at 3.045, so it hangs just below
  // without touching.
  mesh.block(standing([0, 3.02, -1.7]), [8, 0.05, 0.08], strip)
  // Neighbours on the shelf, out of focus: statues on stands and boxes.
  for (let i = 0; i < 9; i++) {
    const x = (i - 4) * 0.95 + random.between(-0.2, 0.2)
    // Jitter is at most 0.2 and spacing 0.95, so this drops exactly the middle place, i = 4, and
    // keeps room for the subject.
    if (Math.abs(x) < 0.5) continue
    const paint = palette.add(
      random.pick([
        '#b5202b',
        '#26406e',
        '#6fbd9c',
        '#d09a35',
        '#6a4aa3',
        '#dc7f98',
        '#5fa9dc',
        '#e6dfcf',
      ]),
      0.4,
    )
    const at = standing([x, 0, random.between(-1.5, -1.1)])
    if (random() < 0.35) {
      mesh.block(moved(at, 0, 0.6, 0), [0.62, 1.2, 0.36], paint, { cut: 0.03 })
      // The panel's front is at z = 0.19 against 0.18 for the box, so it stands out by 0.01 and
      // isn't buried in the face.
      mesh.block(moved(at, 0, 0.68, 0.18), [0.46, 0.7, 0.02], palette.add('#2b2d33', 0.5))
      continue
    }
    // Body heights are fractions of tall, so figures keep their proportions: at 1.2 the hips are
    // at 0.6, the shoulder at 0.96 and the head at 1.2.
    const tall = random.between(0.8, 1.4)
    mesh.lathe(
      at,
      [
        [0.02, 0.05],
        [0.24, 0.04],
        [0.25, 0],
      ],
      palette.add('#26272b', 0.6),
    )
    for (const s of [-1, 1])
      mesh.tube(
        at,
        [
          [[s * 0.08, 0.05, 0], 0.055],
          [[s * 0.06, tall * 0.5, 0], 0.07],
        ],
        paint,
      )
    mesh.tube(
      at,
      [
        [[0, tall * 0.5, 0], 0.13],
        [[0, tall * 0.82, 0], 0.15],
      ],
      palette.add('#e8e2d6', 0.3),
    )
    mesh.ball(moved(at, 0, tall, 0), [0.11, 0.12, 0.11], paint)
    mesh.tube(
      at,
      [
        [[-0.16, tall * 0.8, 0], 0.045],
        [[-0.34, tall * random.between(0.5, 1.1), 0.1], 0.04],
      ],
      paint,
    )
  }
}

export function window(mesh: Mesh, palette: Palette, random: Random, side: number) {
  const frame = palette.add('#efeae0', 0.25)
  const sky = palette.add('#dbeaf2', 0, { glow: 1.25 })
  const leaf = palette.add('#5d8a4a', 0.3, { soft: 0.5 })
  wall(mesh, palette, random.pick(['#cdbfae', '#bfc8c0', '#d3c3bd']), -3.3)
  // The two panes sit 1.9 apart, the same as the length of a crossbar, so their bars meet in the
  // middle.
  for (const x of [side * -0.1, side * 1.8]) {
    mesh.block(standing([x, 2.5, -3.15]), [1.62, 3.6, 0.08], sky, { cut: 0 })
    // The outer bars at 0.7 and 4.3 cover the pane's lower and upper edges; their z of -3.06 puts
    // them before the glass, which in turn lies just before the wall's face at -3.2.
    for (const y of [0.7, 2.5, 4.3]) mesh.block(standing([x, y, -3.06]), [1.9, 0.12, 0.12], frame)
    for (const s of [-0.9, 0, 0.9])
      mesh.block(standing([x + s, 2.5, -3.06]), [0.1, 3.7, 0.12], frame)
  }
  const cloth = palette.add('#f4ecdf', 0, { soft: 0.9 })
  // Folds are 0.15 apart at the top and 0.17 at the bottom, less than the width of a tube with
  // radius 0.12, so they overlap into one curtain that flares downwards.
  for (let i = 0; i < 7; i++) {
    mesh.tube(
      ORIGIN,
      [
        [[side * (2.95 + i * 0.15), 5, -2.85], 0.13],
        [[side * (2.9 + i * 0.17), 0.1, -2.8], 0.12],
      ],
      cloth,
    )
  }
  const pot = standing([side * -1.75, 0, -1.9])
  mesh.lathe(
    pot,
    [
      [0.3, 0.5],
      [0.32, 0.44],
      [0.22, 0],
    ],
    palette.add('#b8654a', 0.15),
  )
  for (let i = 0; i < 16; i++) {
    // A turn of 2.4 radians, about 137.5 degrees, is close to the golden angle, so successive
    // leaves spread round the pot without lining up.
    const a = i * 2.4
    const up = random.between(0.3, 1)
    const tip: Vector = [Math.cos(a) * 0.55, 0.5 + up, Math.sin(a) * 0.55]
    // The middle point is scaled from the pot's foot, not from the leaf's root at 0.45, so it lies
    // below the straight line to the tip and the leaf bows outwards.
    mesh.tube(
      pot,
      [
        [[0, 0.45, 0], 0.02],
        [scale(tip, 0.75), 0.09, 0.02],
        [tip, 0.004],
      ],
      leaf,
      6,
    )
  }
  mesh.block(
    turned(standing([side * -1.1, 0.05, -0.9]), 0, 24),
    [0.7, 0.1, 0.5],
    palette.add(random.pick(['#a8584a', '#4f6f8c', '#c79f56']), 0.2),
  )
}

export function brokenWalls(mesh: Mesh, palette: Palette, random: Random) {
  const stone = palette.add('#8b8075', 0.05, { pattern: 'stone' })
  const dark = palette.add('#5e564e', 0.05, { pattern: 'stone' })
  const iron = palette.add('#4a3a30', 0.3)
  for (let i = 0; i < 12; i++) {
    const x = (i - 5.5) * 1.25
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
    const a = (i / 10) * Math.PI
    // The position uses radians and turned gets degrees; sharing one angle lets each stone turn
    // along with the curve, by 90 at the crown.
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
    // The power takes more, in proportion, from small stones than from big ones: 0.03 becomes
    // about 0.021 and 0.26 about 0.227.
    const size = random.between(0.03, 0.26) ** 1.1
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
    const row = i % 2
    const x = (Math.floor(i / 2) - 6) * 2.2 + random.between(-0.4, 0.4)
    // Front houses fall back by 0.2 for each unit from the centre, so x = 10 gives z = -10.5,
    // still ahead of the back row at -15.
    const z = row ? -15 : -8.5 - Math.abs(x) * 0.2
    const high = random.between(2, 6.5) * (row ? 1.5 : 1) * (Math.abs(x) < 2 && !row ? 0.35 : 1)
    mesh.block(
      standing([x, high / 2, z]),
      [random.between(1.4, 2.1), high, 1.6],
      random.pick(colors),
      { cut: 0.01 },
    )
  }
  // as const keeps each pair a typed tuple; without it x and hex would both be string or number.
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
    const z = random.between(-9, -3.4) - (Math.abs(x) < 1.2 ? 2 : 0)
    const at = standing([x, 0, z])
    if (isSnowy) {
      const high = random.between(2, 4.4)
      mesh.tube(
        at,
        [
          [[0, 0, 0], 0.1],
          [[0, high * 0.4, 0], 0.08],
        ],
        bark,
      )
      for (let k = 0; k < 4; k++) {
        // The top tier starts at 0.8 of high and is 0.3 of it tall, so a tree with high = 3 really
        // ends at 3.3.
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
        // Heights 0.2, 4.2 and 5 put leaves either at the foot or up in the crown, leaving the
        // trunk between them bare.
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
  mesh.block(standing([0, 0.0, -22.6]), [90, 0.04, 38], water, { cut: 0 })
  for (let row = 0; row < 4; row++) {
    // Rows lie at -3.5, -5, -6.5 and -8, and the base radius falls by 0.006 for each, so farther
    // foam is finer.
    const z = -3.5 - row * 1.5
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
    // Centring at 0.4 of the height instead of half sinks the rock's foot by about a tenth of
    // size.
    mesh.block(turned(standing([x, size * 0.4, z]), 8, 30, 6), [size * 1.4, size, size], rock, {
      cut: 0.2,
      top: [0.6, 0.6],
    })
  }
}

/** Far lights, which the lens turns into discs. */
export function lamps(
  random: Random,
  colors: string[],
  count: number,
  z: number,
  high: number,
): Speck[] {
  // z is the near limit, since up to 5 is taken off it. The factor of up to 1.1 lets a light be a
  // little brighter than its colour.
  return Array.from({ length: count }, () => ({
    at: [random.between(-6, 6), random.between(0.1, high), z - random.between(0, 5)],
    color: scale(linear(random.pick(colors)), random.between(0.25, 1.1)),
    size: random.between(0.02, 0.05),
  }))
}

/** Dust, flakes or pollen in the air between the camera and the background. */
export function motes(random: Random, count: number, hex: string, size: number): Speck[] {
  // Every speck draws its own place, brightness and size, the last from 0.6 to 1.5 times the given
  // size, and a count of 0 yields an empty list.
  return Array.from({ length: count }, () => ({
    at: [random.between(-2.4, 2.4), random.between(0, 2.7), random.between(-3, 2.2)],
    color: scale(linear(hex), random.between(0.3, 0.9)),
    size: size * random.between(0.6, 1.5),
  }))
}

/**
 * With 0.006 the drops come out between 0.0036 and 0.009.
 */
export const rain = (random: Random, count: number): Speck[] =>
  motes(random, count, '#bcd2f0', 0.006)
