/*
 * Models a large horned beast straight in world coordinates, without a posed skeleton. The spine
 * runs from the tail tip to the neck, and its rings carry both the hide and the rock plates; the
 * head has a frame of its own and the jaw hangs from that. One mirrored loop then adds eyes,
 * teeth, horns, arms and legs for both sides. The pose name changes just the roar, one raised arm
 * and the stride, so the remaining poses share one stance.
 */
import { add, moved, ORIGIN, standing, turned, type Vector } from '../space'
import { PAINTS } from '../surfaces'

import { bend } from './bend'
import type { Sculptor } from './sculptor'

/** A walking mountain: a bark-like hide under plates of rock, with one broad horn. */
export const kaiju: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const hide = palette.add(main, 0.28, { pattern: 'bark' })
  // This one second colour is swapped for a paler one; the others go on the belly as they are.
  const belly = palette.add(second === '#3c4030' ? '#b9a980' : second, 0.2, { pattern: 'bark' })
  const rock = palette.add(paint === 'grey' ? '#5a5048' : '#54504e', 0.25, { pattern: 'stone' })
  const heat = palette.add(paint === 'crimson' ? '#ff6a24' : accent, 0.4, {
    glow: paint === 'crimson' ? 1.8 : 0.25,
  })
  const bone = palette.add('#e8dcc0', 0.4)
  const eye = palette.add('#ffcf4a', 0.5, { glow: 2.2 })
  const dark = palette.add('#3a1516', 0.4)
  // Feeds both the tilt of the head and the gape: at 1 the jaw opens by 30 against the head, at
  // 0.35 by 17.
  const roar = name === 'guard' || name === 'stand' ? 1 : 0.35
  // Shifts just the two points nearest the tail tip, so the body stays centred over the feet.
  const sway = random.between(-0.25, 0.25)

  const spine = bend([
    [[0.5 + sway, 0.07, -1.15], 0.004],
    [[0.42 + sway, 0.1, -0.85], 0.07],
    [[0.15, 0.22, -0.58], 0.17],
    [[0, 0.5, -0.22], 0.3, 0.34],
    [[0, 0.86, -0.02], 0.31, 0.33],
    [[0, 1.2, 0.02], 0.235, 0.24],
    [[0, 1.42, 0.1], 0.155, 0.17],
    [[0, 1.53, 0.2], 0.13, 0.13],
  ])
  mesh.tube(ORIGIN, spine, hide, 22)
  mesh.tube(
    ORIGIN,
    bend([
      [[0, 0.42, 0.02], 0.14],
      [[0, 0.8, 0.17], 0.19],
      [[0, 1.14, 0.16], 0.14],
      [[0, 1.36, 0.2], 0.07],
    ]),
    belly,
    16,
  )
  // Two rows of rock plates from the neck down to the tail.
  spine.forEach(([at, radius], i) => {
    // Rings count from the tail tip. The first five, the last three and the odd ones are skipped,
    // and the rest alternate: ring 6 is rock, ring 8 takes the heat surface, ring 10 is rock
    // again.
    if (i < 5 || i > spine.length - 4 || i % 2) return
    for (const s of [-1, 1]) {
      const size = radius * design.between(0.5, 0.8)
      const f = turned(
        standing(add(at, [s * radius * 0.42, radius * 0.45, -radius * 0.72])),
        -38,
        0,
        s * -20,
      )
      mesh.plate(
        f,
        [
          [-size * 0.5, -size * 0.3],
          [size * 0.5, -size * 0.3],
          [size * 0.6, size * 0.4],
          [size * 0.1, size],
          [-size * 0.4, size * 0.5],
        ],
        size * 0.5,
        i % 4 ? rock : heat,
        0.5,
      )
    }
  })
  const head = turned(standing([0, 1.56, 0.26]), -8 - roar * 8, random.between(-22, 22), 0)
  mesh.tube(
    head,
    bend([
      [[0, 0.02, -0.1], 0.13],
      [[0, 0.05, 0.04], 0.135, 0.115],
      [[0, 0.02, 0.2], 0.1, 0.07],
      [[0, -0.005, 0.31], 0.06, 0.045],
    ]),
    hide,
    16,
  )
  // The jaw frame is derived from the head's, so it follows the turn of the head, and the lower
  // teeth built in it follow the gape.
  const jaw = turned(moved(head, 0, -0.05, 0), 10 + roar * 20)
  mesh.tube(
    jaw,
    bend([
      [[0, -0.01, 0], 0.1, 0.06],
      [[0, -0.02, 0.15], 0.08, 0.035],
      [[0, -0.01, 0.27], 0.05, 0.025],
    ]),
    hide,
    14,
  )
  mesh.tube(
    jaw,
    [
      [[0, 0.022, 0.04], 0.06, 0.016],
      [[0, 0.01, 0.23], 0.035, 0.012],
    ],
    dark,
    10,
  )
  for (const s of [-1, 1]) {
    mesh.ball(moved(head, s * 0.1, 0.08, 0.07), [0.022, 0.018, 0.026], eye)
    mesh.tube(
      head,
      [
        [[s * 0.05, 0.12, 0.11], 0.028],
        [[s * 0.13, 0.11, 0.03], 0.03],
      ],
      rock,
      8,
    )
    for (const i of [0, 1, 2, 3, 4]) {
      const z = 0.12 + i * 0.04
      // The teeth close in by 0.009 a step, from 0.088 to 0.052, to follow the narrowing snout.
      mesh.tube(
        head,
        [
          [[s * (0.088 - i * 0.009), -0.028, z], 0.011],
          [[s * (0.085 - i * 0.009), -0.07, z + 0.006], 0.001],
        ],
        bone,
        6,
      )
      mesh.tube(
        jaw,
        [
          [[s * (0.072 - i * 0.008), 0.012, z - 0.02], 0.009],
          [[s * (0.07 - i * 0.008), 0.045, z - 0.016], 0.001],
        ],
        bone,
        6,
      )
    }
    mesh.tube(
      head,
      bend([
        [[s * 0.1, 0.1, -0.06], 0.034],
        [[s * 0.2, 0.16, -0.14], 0.026],
        [[s * 0.22, 0.28, -0.2], 0.002],
      ]),
      bone,
      10,
    )
    // Arms and legs.
    const lift = name === 'wave' && s > 0 ? 0.5 : 0
    const elbow: Vector = [s * 0.36, 1.0 + lift * 0.5, 0.16]
    const hand: Vector = [s * (0.3 + lift * 0.3), 0.93 + lift, 0.36]
    mesh.tube(
      ORIGIN,
      bend([
        [[s * 0.2, 1.18, 0.08], 0.095],
        [elbow, 0.07],
        [hand, 0.055],
      ]),
      hide,
      12,
    )
    for (const i of [-1, 0, 1]) {
      mesh.tube(
        ORIGIN,
        [
          [add(hand, [i * 0.035, 0, 0]), 0.026],
          [add(hand, [i * 0.055, -0.07 + lift * 0.2, 0.08]), 0.002],
        ],
        bone,
        7,
      )
    }
    // The sign of s puts one leg ahead and the other equally far behind. The height of the feet
    // does not depend on it, so the lift can stay 0.
    const step = s * (name === 'run' ? 0.25 : 0.09)
    mesh.tube(
      ORIGIN,
      bend([
        [[s * 0.2, 0.62, -0.08], 0.2, 0.23],
        [[s * 0.27, 0.34, 0.05 + step], 0.155, 0.17],
        [[s * 0.27, 0.1, step - 0.02], 0.125],
      ]),
      hide,
      16,
    )
    mesh.tube(
      standing([s * 0.28, 0.055, step]),
      [
        [[0, 0, -0.07], 0.12, 0.08],
        [[0, -0.005, 0.1], 0.125, 0.06],
      ],
      hide,
      14,
    )
    for (const i of [-1, 0, 1])
      mesh.tube(
        standing([s * 0.28 + i * 0.075, 0.04, step + 0.15]),
        [
          [[0, 0, 0], 0.036],
          [[0, -0.025, 0.1], 0.003],
        ],
        bone,
        8,
      )
  }
  return { lift: 0 }
}
