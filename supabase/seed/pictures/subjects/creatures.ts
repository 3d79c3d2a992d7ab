/*
 * Models two large beasts, a horned walker and a winged dragon, mostly as tubes swept along
 * smoothed curves. A few control points with radii go through bend, and the resulting rings serve
 * both as the body's skin and as the places where back plates or spikes are set. Heads have a
 * frame of their own, so eyes, teeth and horns follow when it turns. Limbs are placed in world
 * coordinates and mirrored by a sign of -1 or 1. The dragon hands its legs and wings to two
 * helpers. Poses are expressed as small offsets to the control points, and both beasts return a
 * lift of 0.
 */
import type { Random } from '../../random'
import type { Mesh, Ring } from '../mesh'
import type { Paint, Pose } from '../scene'
import {
  add,
  mix,
  moved,
  ORIGIN,
  place,
  scale,
  standing,
  turned,
  type Frame,
  type Vector,
} from '../space'
import { PAINTS, type Palette } from '../surfaces'

/** Points along a bend through the given ones. */
function bend(points: [Vector, number, number?][], steps = 5): Ring[] {
  // Clamping the index repeats the first and last points, which gives the curve the outer
  // neighbours it needs at both ends.
  const at = (i: number) => points[Math.min(points.length - 1, Math.max(0, i))]!
  return points.slice(1).flatMap((_, i) =>
    Array.from({ length: i === points.length - 2 ? steps + 1 : steps }, (_, k): Ring => {
      // Each span runs from t = 0 to just short of 1, because the next span starts on that point;
      // only the last span gets the extra step that reaches the end. Eight points at 5 steps make
      // 7 * 5 + 1 = 36 rings. A single point has no span and gives an empty list.
      const t = k / steps
      const curve = (pick: (p: [Vector, number, number?]) => number) => {
        const [a, b, c, d] = [i - 1, i, i + 1, i + 2].map((n) => pick(at(n))) as [
          number,
          number,
          number,
          number,
        ]
        // A Catmull-Rom curve: it passes through b at t = 0 and through c at t = 1, while a and d
        // only shape the slope. Halfway along evenly spaced values 0, 1, 2, 3 it gives 1.5.
        return (
          0.5 *
          (2 * b +
            (c - a) * t +
            (2 * a - 5 * b + 4 * c - d) * t * t +
            (3 * b - a - 3 * c + d) * t ** 3)
        )
      }
      const point: Vector = [curve((p) => p[0][0]), curve((p) => p[0][1]), curve((p) => p[0][2])]
      // The curve can swing below zero where a radius shrinks fast towards a tip, so both radii
      // are held at 0.002 or more. A point without a third number is round, and its first radius
      // then stands in for the second, so round and oval sections blend smoothly.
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

/** A walking mountain: a bark-like hide under plates of rock, with one broad horn. */
export function kaiju(
  mesh: Mesh,
  palette: Palette,
  paint: Paint,
  name: Pose,
  random: Random,
  design: Random,
) {
  const [main, second, accent] = PAINTS[paint]
  const hide = palette.add(main, 0.28, { pattern: 'bark' })
  const belly = palette.add(second === '#3c4030' ? '#b9a980' : second, 0.2, { pattern: 'bark' })
  const rock = palette.add(paint === 'grey' ? '#5a5048' : '#54504e', 0.25, { pattern: 'stone' })
  const heat = palette.add(paint === 'crimson' ? '#ff6a24' : accent, 0.4, {
    glow: paint === 'crimson' ? 1.8 : 0.25,
  })
  const bone = palette.add('#e8dcc0', 0.4)
  const eye = palette.add('#ffcf4a', 0.5, { glow: 2.2 })
  const dark = palette.add('#3a1516', 0.4)
  // Opens the mouth through two angles below: at 1 the head tips back by 16 degrees and the jaw
  // drops by 30, at 0.35 it is 10.8 and 17.
  const roar = name === 'guard' || name === 'stand' ? 1 : 0.35
  const sway = random.between(-0.25, 0.25)

  // Listed from the tail tip to the neck. Only the first two points take sway, so the tail swings
  // while the body above the legs stays put.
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
  // The belly is a second tube pushed forward until it breaks through the hide: near height 0.8 it
  // reaches z 0.17 + 0.19 = 0.36, where the body ends at about 0.31.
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
    // Leaves out the thin tail tip and the last rings under the head, then takes every second
    // ring. Of 36 rings that keeps the even ones from 6 to 32, so 14 pairs of plates. Changing the
    // control points or steps of the spine moves these limits along the body.
    if (i < 5 || i > spine.length - 4 || i % 2) return
    for (const s of [-1, 1]) {
      // Plates scale with the ring they grow from, so they shrink by themselves towards neck and
      // tail. The size is drawn anew for each side, which makes the two rows uneven.
      const size = radius * design.between(0.5, 0.8)
      const f = turned(
        standing(add(at, [s * radius * 0.42, radius * 0.45, -radius * 0.72])),
        -38,
        0,
        s * -20,
      )
      // Indexes that divide by 4 take the glowing surface. Since only even ones arrive here,
      // bright and rocky pairs alternate.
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
  // The jaw's frame is derived from the head's, so it follows each turn of the head and then adds
  // its own opening angle. The mouth lining and lower teeth use this frame and stay on the jaw
  // when it opens.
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
    // Five teeth on each side, 0.04 apart, move inwards as the snout narrows: the root of the
    // upper row goes from 0.088 to 0.052 off the middle.
    for (const i of [0, 1, 2, 3, 4]) {
      const z = 0.12 + i * 0.04
      mesh.tube(
        head,
        [
          [[s * (0.088 - i * 0.009), -0.028, z], 0.011],
          [[s * (0.085 - i * 0.009), -0.07, z + 0.006], 0.001],
        ],
        bone,
        6,
      )
      // The lower teeth sit 0.02 further back, half the spacing, so that the two rows interlock
      // instead of meeting tip to tip.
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
    // In the wave pose lift is 0.5 on one side only, which takes that hand from [0.3, 0.93] to
    // [0.45, 1.43]. The claws below use the same value, so their tips change from 0.07 under the
    // hand to 0.03 above it.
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
    // The sign makes the legs step in opposite directions. In a run the feet stand at z 0.25 and
    // -0.25, otherwise at 0.09 and -0.09.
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

/** A dragon with an arched neck, two pairs of horns and wings that fill the shelf. */
export function dragon(mesh: Mesh, palette: Palette, paint: Paint, name: Pose, random: Random) {
  const [main, second, accent] = PAINTS[paint]
  const hide = palette.add(main, 0.42, { pattern: 'bark' })
  const belly = palette.add(paint === 'black' ? '#8a7f74' : second, 0.3)
  const skin = palette.add(accent, 0.25, { soft: 0.5 })
  const bone = palette.add('#d9cbb0', 0.5)
  const eye = palette.add('#ffd45c', 0.5, { glow: 2.6 })
  const turn = random.between(-0.14, 0.14)
  // Rearing up for the guard pose is added in full to the chest, neck and head, by half to the
  // middle of the back and not at all to the hindquarters. Parts fixed to the front, such as the
  // wing roots, must add it too or they come off the body.
  const rise = name === 'guard' ? 0.16 : 0

  // The neck's sideways bend grows point by point, by 1, 2 and 2.4 times turn, and the head frame
  // below repeats the last value so that it sits on the neck's end.
  const spine = bend([
    [[0.75, 0.12, -1.0], 0.003],
    [[0.62, 0.08, -0.7], 0.035],
    [[0.24, 0.2, -0.62], 0.07],
    [[0, 0.5, -0.42], 0.14, 0.16],
    [[0, 0.66 + rise * 0.5, -0.05], 0.185, 0.205],
    [[0, 0.84 + rise, 0.24], 0.14, 0.15],
    [[turn, 1.12 + rise, 0.3], 0.085],
    [[turn * 2, 1.36 + rise, 0.24], 0.07],
    [[turn * 2.4, 1.46 + rise, 0.38], 0.068],
  ])
  mesh.tube(ORIGIN, spine, hide, 18)
  mesh.tube(
    ORIGIN,
    bend([
      [[0, 0.46, -0.3], 0.09],
      [[0, 0.58 + rise * 0.5, 0.02], 0.14],
      [[0, 0.82 + rise, 0.31], 0.1],
      [[turn, 1.1 + rise, 0.345], 0.055],
      [[turn * 2, 1.33 + rise, 0.29], 0.045],
    ]),
    belly,
    14,
  )
  spine.forEach(([at, radius], i) => {
    // The nine control points give 41 rings, and a spike stands on each even one from 6 to 40.
    if (i < 6 || i % 2) return
    mesh.tube(
      ORIGIN,
      [
        [add(at, [0, radius * 0.7, -radius * 0.5]), radius * 0.24],
        [add(at, [0, radius * 1.1 + 0.07, -radius - 0.08]), 0.002],
      ],
      bone,
      7,
    )
  })
  const head = turned(standing([turn * 2.4, 1.48 + rise, 0.38]), 14, turn * 130)
  mesh.tube(
    head,
    bend([
      [[0, 0, -0.03], 0.075],
      [[0, 0.02, 0.07], 0.074, 0.062],
      [[0, -0.005, 0.2], 0.046, 0.034],
      [[0, -0.015, 0.28], 0.034, 0.024],
    ]),
    hide,
    14,
  )
  mesh.tube(
    turned(head, 17),
    bend([
      [[0, -0.045, 0], 0.055, 0.03],
      [[0, -0.04, 0.13], 0.036, 0.018],
      [[0, -0.03, 0.24], 0.022, 0.014],
    ]),
    belly,
    12,
  )
  for (const s of [-1, 1]) {
    mesh.ball(moved(head, s * 0.058, 0.045, 0.09), [0.012, 0.012, 0.018], eye)
    mesh.tube(
      head,
      bend([
        [[s * 0.05, 0.05, 0], 0.024],
        [[s * 0.085, 0.12, -0.11], 0.017],
        [[s * 0.08, 0.14, -0.26], 0.002],
      ]),
      bone,
      9,
    )
    mesh.tube(
      head,
      bend([
        [[s * 0.07, 0.0, 0], 0.015],
        [[s * 0.12, 0.01, -0.09], 0.002],
      ]),
      bone,
      7,
    )
    for (const i of [0, 1, 2])
      mesh.tube(
        head,
        [
          [[s * (0.045 - i * 0.006), -0.028, 0.13 + i * 0.045], 0.007],
          [[s * (0.044 - i * 0.006), -0.055, 0.135 + i * 0.045], 0.001],
        ],
        bone,
        5,
      )
    // On guard, one forefoot is raised by 0.4 to a height of 0.43 while the other stays down.
    leg(
      mesh,
      ORIGIN,
      hide,
      bone,
      [s * 0.13, 0.76 + rise, 0.18],
      [s * 0.22, 0.42 + rise * 0.7, 0.12],
      [s * 0.22, 0.03 + (name === 'guard' && s > 0 ? 0.4 : 0), 0.32],
      0.085,
    )
    leg(
      mesh,
      ORIGIN,
      hide,
      bone,
      [s * 0.13, 0.5, -0.36],
      [s * 0.27, 0.36, -0.12],
      [s * 0.26, 0.03, -0.3],
      0.12,
    )
    wing(
      mesh,
      s,
      [s * 0.1, 0.88 + rise, 0.06],
      hide,
      skin,
      bone,
      name === 'stand' ? 0.72 : 1,
      random,
    )
  }
  return { lift: 0 }
}

/**
 * Draws a tapering leg and three clawed toes from three joints. The thickness falls to 0.62 of its
 * value at the knee and 0.4 at the foot. The claws drop 0.03 below the foot point, so a foot
 * placed at height 0.03 touches the ground with its claw tips.
 */
function leg(
  mesh: Mesh,
  f: Frame,
  hide: number,
  claw: number,
  hip: Vector,
  knee: Vector,
  foot: Vector,
  thick: number,
) {
  mesh.tube(
    f,
    bend([
      [hip, thick],
      [knee, thick * 0.62],
      [foot, thick * 0.4],
    ]),
    hide,
    12,
  )
  for (const i of [-1, 0, 1]) {
    mesh.tube(
      f,
      bend(
        [
          [foot, thick * 0.34],
          [add(foot, [i * 0.045, 0.01, 0.07]), thick * 0.22],
          [add(foot, [i * 0.06, -0.025, 0.13]), 0.002],
        ],
        3,
      ),
      i ? hide : hide,
      8,
    )
    // Each claw starts 0.1 ahead of the foot, inside a toe that runs on to 0.13, so no gap shows
    // between them.
    mesh.tube(
      f,
      [
        [add(foot, [i * 0.055, 0, 0.1]), thick * 0.16],
        [add(foot, [i * 0.064, -0.03, 0.15]), 0.001],
      ],
      claw,
      6,
    )
  }
}

function wing(
  mesh: Mesh,
  s: number,
  root: Vector,
  hide: number,
  skin: number,
  claw: number,
  spread: number,
  random: Random,
) {
  // Mirrors and folds in one step: spread narrows only the sideways distance. The longest finger
  // reaches 1.42 from the root when open and about 1.02 at a spread of 0.72, with height and depth
  // unchanged.
  const at = (x: number, y: number, z: number): Vector => add(root, [s * x * spread, y, z])
  const elbow = at(0.36, 0.3, -0.18)
  // Drawn once per wing, so the two wrists differ a little in height. The fingers and the skin
  // start from this point and move with it.
  const wrist = at(0.66, 0.78 + random.between(-0.08, 0.08), -0.05)
  mesh.tube(
    ORIGIN,
    [
      [root, 0.05],
      [elbow, 0.036],
      [wrist, 0.026],
    ],
    hide,
    9,
  )
  mesh.tube(
    ORIGIN,
    [
      [wrist, 0.02],
      [add(wrist, [s * 0.02, 0.1, 0.05]), 0.001],
    ],
    claw,
    6,
  )
  const tips = [
    at(1.42, 0.62, -0.22),
    at(1.22, 0.12, -0.36),
    at(0.84, -0.2, -0.42),
    at(0.4, -0.22, -0.42),
  ]
  for (const tip of tips)
    mesh.tube(
      ORIGIN,
      bend(
        [
          [wrist, 0.018],
          [add(mix(wrist, tip, 0.5), [0, 0.06, 0.02]), 0.013],
          [tip, 0.002],
        ],
        4,
      ),
      hide,
      7,
    )
  // Four finger tips and one point near the body make five edges, and so four panels of skin. The
  // last point has no finger of its own.
  const edges = [...tips, at(0.02, -0.12, -0.2)]
  edges.slice(1).forEach((next, i) => {
    // The skin between two fingers hangs through a little.
    const rows = Array.from({ length: 7 }, (_, k) =>
      Array.from({ length: 7 }, (_, j): Vector => {
        const [t, u] = [k / 6, j / 6]
        // Here t runs from the wrist to the rim and u from one finger to the next. At t = 0 the
        // whole row falls together on the wrist.
        const rim = mix(edges[i]!, next, u)
        // Draws the rim in by up to 24 percent midway between fingers, which scallops the wing's
        // edge. At either finger the sine is 0, so the rim still ends on the tips and neighbouring
        // panels meet.
        const pulled = mix(rim, wrist, 0.24 * Math.sin(u * Math.PI))
        // Along a finger the skin rises by the full offset, the same [0, 0.06, 0.02] that bends
        // the finger itself, so both stay together. Midway between fingers only a fifth of it is
        // left, and there the skin sags.
        const arch = scale(
          [0, 0.06, 0.02],
          Math.sin(t * Math.PI) * (1 - Math.sin(u * Math.PI) * 0.8),
        )
        return add(mix(wrist, pulled, t), arch)
      }),
    )
    mesh.cloth(ORIGIN, rows, skin)
  })
  mesh.ball(standing(place(ORIGIN, root)), [0.07, 0.07, 0.08], hide)
}
