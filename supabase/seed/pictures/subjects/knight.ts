/*
 * Hangs armour, cloth and weapons on the joint frames that the skeleton returns for a pose. In
 * those frames the torso and limbs run down the negative y axis, so a part at -0.2 lies 0.2 below
 * its joint. The soles are measured after the body, cape and stool but before the weapons, and
 * that order has to stay. The helmet and the sword size come from the design stream, while the
 * pose and the cape use the one that changes from shot to shot.
 */
import type { Random } from '../../random'
import type { Mesh } from '../mesh'
import type { Pose } from '../scene'
import { pose } from '../skeleton'
import { moved, turned, type Frame, type Vector } from '../space'
import { PAINTS } from '../surfaces'

import type { Sculptor } from './sculptor'
import { stool } from './stool'
import { shield, sword } from './weapons'

/**
 * The armour below is written in plain numbers that fit these lengths, such as a rod down to -0.42
 * along a thigh of 0.43, so a change here needs a matching change there.
 */
const BUILD = {
  thigh: 0.43,
  shin: 0.44,
  hips: 0.1,
  torso: 0.43,
  shoulders: 0.2,
  upperArm: 0.26,
  foreArm: 0.25,
  neck: 0.1,
}

/** A knight in plate with a cape, a crest on the helmet and an old sword. */
export const knight: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  // These paints colour the metal itself and take the accent for the cloth; the others keep grey
  // steel and wear the main colour.
  const isBright = paint === 'gold' || paint === 'copper' || paint === 'black'
  const steel = palette.add(isBright ? main : '#9aa3ad', 0.72, { metal: 0.85 })
  const trim = palette.add(accent, 0.62, { metal: 0.6 })
  const cloth = palette.add(isBright ? accent : main, 0.08)
  const mail = palette.add('#4b4e55', 0.4, { metal: 0.5, pattern: 'stone' })
  const leather = palette.add('#4d3324', 0.3)
  // Used for the shield alone, not for the knight's head.
  const face = palette.add(second, 0.3)
  const body = pose(BUILD, name, random)
  const { chest, pelvis } = body

  mesh.tube(
    chest,
    [
      [[0, 0.05, 0], 0.05],
      [[0, 0, 0], 0.15, 0.1],
      [[0, -0.14, 0.015], 0.165, 0.125],
      [[0, -0.28, 0], 0.115, 0.095],
      [[0, -0.42, 0], 0.13, 0.11],
    ],
    steel,
    20,
  )
  mesh.tube(
    chest,
    [
      [[0, 0.0, 0.115], 0.012],
      [[0, -0.26, 0.115], 0.012],
    ],
    trim,
    8,
  )
  mesh.lathe(
    moved(chest, 0, 0.05, 0),
    [
      [0.062, 0.045],
      [0.09, -0.01],
      [0.11, -0.03],
    ],
    trim,
  )
  mesh.lathe(
    pelvis,
    [
      [0.125, 0.06],
      [0.132, 0.035],
      [0.125, 0.01],
    ],
    leather,
  )
  mesh.lathe(
    pelvis,
    [
      [0.12, 0.03],
      [0.17, -0.09],
      [0.2, -0.24],
    ],
    mail,
    36,
    0.08,
  )
  mesh.plate(
    moved(turned(pelvis, -10), 0, -0.14, 0.17),
    [
      [-0.07, 0.16],
      [0.07, 0.16],
      [0.075, -0.18],
      [0, -0.24],
      [-0.075, -0.18],
    ],
    0.02,
    cloth,
    0.1,
  )
  helmet(mesh, body.head, { steel, trim, cloth, dark: palette.add('#15151a', 0.2) }, design)
  cape(mesh, chest, palette.add(isBright ? accent : main, 0.08), name, random)

  for (const limb of body.arms) {
    const s = limb.side
    for (let i = 0; i < 3; i++) {
      // Three overlapping shells, each 0.05 lower and a little narrower than the one above, with
      // just the top one in steel.
      mesh.ball(
        turned(moved(limb.upper, s * (0.028 - i * 0.008), 0.012 - i * 0.05, 0), 0, 0, s * 14),
        [0.098 - i * 0.012, 0.062, 0.1 - i * 0.01],
        i === 0 ? steel : trim,
      )
    }
    mesh.rod(limb.upper, [-0.06, -0.26], [0.05, 0.044], mail)
    mesh.ball(limb.lower, [0.056, 0.056, 0.06], trim)
    mesh.rod(limb.lower, [-0.03, -0.1, -0.22], [0.052, 0.058, 0.044], steel)
    mesh.ball(moved(limb.end, 0, -0.035, 0), [0.036, 0.05, 0.036], leather)
  }
  for (const limb of body.legs) {
    mesh.rod(limb.upper, [0, -0.2, -0.42], [0.085, 0.082, 0.06], steel)
    mesh.ball(moved(limb.lower, 0, 0, 0.022), [0.066, 0.07, 0.06], trim)
    mesh.tube(
      limb.lower,
      [
        [[0, -0.03, 0], 0.058],
        [[0, -0.15, -0.008], 0.07],
        [[0, -0.42, 0], 0.046],
      ],
      steel,
    )
    mesh.tube(
      limb.end,
      [
        [[0, 0, -0.03], 0.048],
        [[0, -0.015, 0.07], 0.048, 0.036],
        [[0, -0.025, 0.15], 0.02],
      ],
      steel,
    )
  }
  if (name === 'sit') stool(mesh, pelvis, palette, 0.1)
  // Has to come before the sword and shield, or a blade hanging below the feet would be taken for
  // the soles.
  const soles = mesh.lowest()
  sword(mesh, body.grip, palette, { size: design.between(1, 1.25) })
  if (name === 'guard' || name === 'stand' || name === 'kneel')
    shield(mesh, body.arms[0].lower, face, trim, 0.95)
  return { lift: body.lift, soles }
}

function helmet(
  mesh: Mesh,
  f: Frame,
  parts: { steel: number; trim: number; cloth: number; dark: number },
  design: Random,
) {
  const { steel, trim, cloth, dark } = parts
  mesh.lathe(
    f,
    [
      [0.002, 0.27],
      [0.05, 0.262],
      [0.088, 0.225],
      [0.102, 0.16],
      [0.1, 0.07],
      [0.085, 0.0],
      [0.07, -0.03],
    ],
    steel,
  )
  // The steel is about 0.101 in radius at this height and the slot's front reaches 0.109, so the
  // dark bar shows in front of it.
  mesh.block(moved(f, 0, 0.135, 0.089), [0.155, 0.02, 0.04], dark)
  // Drawn before the branches, none of which draws again, so the sword size that is drawn later
  // does not depend on the kind of helmet.
  const kind = design.whole(0, 2)
  mesh.plate(
    turned(moved(f, 0, 0.055, 0.092), 12),
    [
      [-0.07, 0.06],
      [0.07, 0.06],
      [0.05, -0.05],
      [0, -0.09],
      [-0.05, -0.05],
    ],
    0.05,
    steel,
    0.3,
  )
  mesh.tube(
    f,
    [
      [[0, 0.262, 0.03], 0.01],
      [[0, 0.16, 0.11], 0.009],
      [[0, -0.02, 0.125], 0.007],
    ],
    trim,
    8,
  )
  for (const x of [-0.03, -0.012, 0.012, 0.03])
    mesh.ball(moved(f, x, 0.05, 0.121), [0.004, 0.012, 0.004], dark)
  if (kind === 0) {
    // A crest of horsehair.
    for (let i = 0; i < 7; i++) {
      // Runs from -0.6 to 1.38 radians, which carries the tufts from above the brow over the crown
      // to the back of the skull.
      const a = -0.6 + i * 0.33
      mesh.tube(
        f,
        [
          [[0, 0.13 + Math.cos(a) * 0.13, -Math.sin(a) * 0.11], 0.02],
          [[0, 0.13 + Math.cos(a) * 0.22, -Math.sin(a) * 0.2 - 0.03], 0.024],
          [[0, 0.12 + Math.cos(a) * 0.24, -Math.sin(a) * 0.25 - 0.08], 0.003],
        ],
        cloth,
        8,
      )
    }
  } else {
    for (const s of [-1, 1]) {
      // Kind 1 points the horns up; otherwise they sweep back.
      const tip: Vector = kind === 1 ? [s * 0.2, 0.34, 0.05] : [s * 0.17, 0.29, -0.16]
      mesh.tube(
        f,
        [
          [[s * 0.09, 0.18, 0], 0.024],
          [[s * 0.17, 0.2, -0.01], 0.018],
          [tip, 0.002],
        ],
        trim,
        10,
      )
    }
  }
}

/** Falls from the shoulders, and flies behind a figure that moves. */
export function cape(
  mesh: Mesh,
  chest: Frame,
  surface: number,
  name: Pose,
  random: Random,
  size = 1,
) {
  // Poses missing from the table fall back to 0.16, and the cast allows that lookup. Ripples and
  // folds aside, the hem of a running figure drops about 0.52 and trails 0.72, while the fallback
  // drops 0.89 and trails 0.14.
  const flight = { run: 0.85, leap: 0.9, slash: 0.65, aim: 0.3 }[name as string] ?? 0.16
  const swing = random.between(-0.35, 0.35)
  const start = random() * 6
  const rows = Array.from({ length: 13 }, (_, i) =>
    Array.from({ length: 21 }, (_, j): Vector => {
      const t = i / 12
      const x = j / 10 - 1
      // Both waves are multiplied by t, which keeps the top edge smooth at the shoulders and puts
      // the deepest folds at the hem.
      const fold =
        Math.sin(x * 8 + start + t * 2) * 0.045 * t + Math.sin(x * 3 - t * 4 + start) * 0.05 * t
      return [
        x * (0.17 + t * 0.2) * size + swing * t * t * 0.6,
        (0.03 - t * (1 - flight * 0.55) * 0.98 + Math.sin(t * 5 + start) * 0.04 * flight) * size,
        (-0.11 - t * flight * 0.85 - 0.04 * (1 - x * x) + fold) * size,
      ]
    }),
  )
  mesh.cloth(chest, rows, surface)
}
