/*
 * Builds a dragon from tubes swept along curves, from the tail forward to the head and then the
 * mirrored parts. The palette numbers and two pose values, turn and rise, are settled first and
 * shape nearly all that follows. The spine's rings are reused to place the spikes. The head has
 * its own frame, whereas legs and wings are placed in world coordinates by two helpers that add
 * straight to the mesh. Nothing is measured at the end, as the feet are already set near height 0.
 */
import type { Random } from '../../random'
import type { Mesh } from '../mesh'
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
import { PAINTS } from '../surfaces'

import { bend } from './bend'
import type { Sculptor } from './sculptor'

/** A dragon with an arched neck, two pairs of horns and wings that fill the shelf. */
export const dragon: Sculptor = (mesh, palette, paint, name, random) => {
  const [main, second, accent] = PAINTS[paint]
  const hide = palette.add(main, 0.42, { pattern: 'bark' })
  const belly = palette.add(paint === 'black' ? '#8a7f74' : second, 0.3)
  const skin = palette.add(accent, 0.25, { soft: 0.5 })
  const bone = palette.add('#d9cbb0', 0.5)
  const eye = palette.add('#ffd45c', 0.5, { glow: 2.6 })
  // A single draw steers both neck and head. At the limit of 0.14 the head sits 0.336 off the
  // middle and is turned by 18.2 degrees to the same side.
  const turn = random.between(-0.14, 0.14)
  const rise = name === 'guard' ? 0.16 : 0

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
    // The early rings belong to the thin end of the tail and stay bare; after them every second
    // ring carries a spike.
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
  // The lower jaw takes the head's frame and opens by a further 17 degrees, so it follows the head
  // wherever rise and turn put it.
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
    // Each tooth further forward sits 0.006 closer to the middle, following the snout as it
    // narrows.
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
    // The hind legs ignore rise, as the hindquarters of the spine do, and so stay planted while
    // the front rears up.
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
    // Standing draws the wings in to 0.72 of their width. The root includes rise to stay on the
    // shoulder, and random is passed on so that each wing gets its own draw.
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
 * Sweeps a leg through hip, knee and foot, thinning as it goes, then adds three toes with claws.
 * With a thickness of 0.12 the knee is about 0.074 and the foot 0.048. The toes begin at the foot
 * point itself, so they grow out of the leg's end.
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
  // Positions are given for an open wing relative to its root; the sign picks the side, and spread
  // shortens only the x part.
  const at = (x: number, y: number, z: number): Vector => add(root, [s * x * spread, y, z])
  const elbow = at(0.36, 0.3, -0.18)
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
  // The middle of each finger is raised by [0, 0.06, 0.02], which the skin below repeats along its
  // edges. Change one alone and the skin parts from the fingers.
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
  const edges = [...tips, at(0.02, -0.12, -0.2)]
  // Dropping the first edge shifts the index by one, so edges[i] is the finger before next and
  // each pass spans one gap.
  edges.slice(1).forEach((next, i) => {
    // The skin between two fingers hangs through a little.
    const rows = Array.from({ length: 7 }, (_, k) =>
      Array.from({ length: 7 }, (_, j): Vector => {
        const [t, u] = [k / 6, j / 6]
        const rim = mix(edges[i]!, next, u)
        // The pull is strongest at u = 0.5, where the rim moves 24 percent of the way to the
        // wrist, and fades to nothing at both fingers.
        const pulled = mix(rim, wrist, 0.24 * Math.sin(u * Math.PI))
        const arch = scale(
          [0, 0.06, 0.02],
          Math.sin(t * Math.PI) * (1 - Math.sin(u * Math.PI) * 0.8),
        )
        return add(mix(wrist, pulled, t), arch)
      }),
    )
    mesh.cloth(ORIGIN, rows, skin)
  })
  // Covers the joint where the wing's arm meets the body.
  mesh.ball(standing(place(ORIGIN, root)), [0.07, 0.07, 0.08], hide)
}
