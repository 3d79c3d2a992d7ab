/*
 * Builds the out-of-focus surroundings of a subject from simple mesh shapes: a wall, a workbench
 * with a lamp, a cabinet shelf and a window. Each builder adds its colours to the palette, gets
 * surface numbers back and hands these to the mesh with the shapes. Random draws vary positions
 * and colours, while the larger pieces stay at fixed places around the middle, where the subject
 * has its room.
 */
import type { Random } from '../random'

import type { Mesh } from './mesh'
import { moved, ORIGIN, scale, standing, turned, type Vector } from './space'
import type { Palette } from './surfaces'

/** What stands around the subject. The lens blurs most of it, so plain shapes do. */
export function wall(mesh: Mesh, palette: Palette, hex: string, z: number) {
  mesh.block(standing([0, 4, z]), [26, 9, 0.2], palette.add(hex, 0.05), { cut: 0 })
}

/**
 * A side of 1 puts the lamp at x -1.55 and the paints and books at positive x; -1 mirrors the
 * arrangement.
 */
export function workbench(mesh: Mesh, palette: Palette, random: Random, side: number) {
  const metal = palette.add('#3c4654', 0.7, { metal: 0.4 })
  const bulb = palette.add('#ffe3b0', 0.2, { glow: 3 })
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
  // The lower arm leans outwards and the upper one comes back over the scene. For side 1 the foot
  // is at x -1.55, the elbow at -1.9, the upper end at -1.15 and the shade at -1.05.
  mesh.tube(
    ORIGIN,
    [
      [[x, 0.05, z], 0.03],
      [[x - side * 0.35, 1.3, z], 0.03],
    ],
    metal,
  )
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
  // The bulb hangs from the shade's own frame, so it tilts along with it.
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
    // The tube behind a rod adds a dome as deep as the radius to both ends: the pot's top reaches
    // 0.31 and the lid's 0.38, so the lid shows above the pot.
    mesh.rod(at, [0.02, 0.19], [0.12, 0.12], color)
    mesh.rod(at, [0.2, 0.28], [0.1, 0.1], palette.add('#f0ede6', 0.4))
  }
  for (let i = 0; i < 5; i++) {
    // Books are 0.14 thick and 0.15 apart, which leaves a gap of 0.01, so turned neighbours don't
    // cut into each other.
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
  // The shelf's underside is at 3.05 and the strip's upper side at 3.045, so the light sits just
  // below the board.
  mesh.block(standing([0, 3.02, -1.7]), [8, 0.05, 0.08], strip)
  // Neighbours on the shelf, out of focus: statues on stands and boxes.
  for (let i = 0; i < 9; i++) {
    const x = (i - 4) * 0.95 + random.between(-0.2, 0.2)
    // Keeps the middle free. Places are 0.95 apart and shift by up to 0.2, so only i = 4 falls in
    // here; its neighbours stay at least 0.75 away.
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
      // The box's front is at 0.18 in its own frame. A panel 0.02 thick centred there stands out
      // by 0.01, enough not to coincide with the front.
      mesh.block(moved(at, 0, 0.68, 0.18), [0.46, 0.7, 0.02], palette.add('#2b2d33', 0.5))
      continue
    }
    // Every body part is a share of this height, so the figures keep their proportions. At 1, the
    // legs end at 0.5, the trunk at 0.82, and the head is centred at 1.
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
    mesh.rod(at, [tall * 0.5, tall * 0.82], [0.13, 0.15], palette.add('#e8e2d6', 0.3))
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
  // The depths are layered: the wall's front is at -3.2, the panes' at -3.11 and the bars' at
  // -3.0. Moving one of them can bury the next.
  wall(mesh, palette, random.pick(['#cdbfae', '#bfc8c0', '#d3c3bd']), -3.3)
  for (const x of [side * -0.1, side * 1.8]) {
    mesh.block(standing([x, 2.5, -3.15]), [1.62, 3.6, 0.08], sky, { cut: 0 })
    for (const y of [0.7, 2.5, 4.3]) mesh.block(standing([x, y, -3.06]), [1.9, 0.12, 0.12], frame)
    for (const s of [-0.9, 0, 0.9])
      mesh.block(standing([x + s, 2.5, -3.06]), [0.1, 3.7, 0.12], frame)
  }
  const cloth = palette.add('#f4ecdf', 0, { soft: 0.9 })
  // The tubes are 0.15 apart at the top but 0.26 wide, so they overlap into one curtain with
  // folds.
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
    // 2.4 radians are about 137.5 degrees, the golden angle, so successive leaves turn around the
    // pot without lining up in rows.
    const a = i * 2.4
    const up = random.between(0.3, 1)
    const tip: Vector = [Math.cos(a) * 0.55, 0.5 + up, Math.sin(a) * 0.55]
    // The middle ring is 0.09 by 0.02 in half widths, which flattens the tube into a blade. Six
    // sides are enough for something this thin.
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
