/*
 * Builds a slender figure in a dress on the frames of a posed skeleton: upper body and face first,
 * then skirt, arms and legs. One wind vector, set by the pose, goes to the face with the hair
 * style and also tilts the skirt, so the two agree. The lowest point is read after the stool and
 * before the sword, which keeps the blade out of the returned soles. Colours and cut come partly
 * from the paint and partly from draws on design.
 */
import { pose } from '../skeleton'
import { moved, turned, type Vector } from '../space'
import { PAINTS } from '../surfaces'

import { face, type Looks } from './head'
import type { Sculptor } from './sculptor'
import { stool } from './stool'
import { sword } from './weapons'

/**
 * The limb shapes below end at these lengths, such as -0.44 for the thigh and -0.22 for the upper
 * arm, so both have to change together.
 */
const BUILD = {
  thigh: 0.44,
  shin: 0.44,
  hips: 0.068,
  torso: 0.35,
  shoulders: 0.118,
  upperArm: 0.22,
  foreArm: 0.21,
  neck: 0.075,
}

/** A girl in a dress or a uniform, with hair and skirt in the wind of the pose. */
export const girl: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const cloth = palette.add(main, 0.12)
  const blouse = palette.add(paint === 'ivory' ? '#8fa6bd' : second, 0.12)
  const ribbon = palette.add(accent, 0.3)
  const skin = palette.add('#f2c9ae', 0.12, { soft: 0.8 })
  const socks = palette.add(design.pick(['#f4f1ea', '#2c2a33', '#3a3340']), 0.12)
  const shoes = palette.add(design.pick(['#5a3424', '#26232a', '#7a2f2f']), 0.6)
  const body = pose(BUILD, name, random)
  const isMoving = name === 'run' || name === 'leap' || name === 'slash'
  // Moving poses get a strong backward wind of -0.75, the others just -0.08.
  const wind: Vector = isMoving
    ? [random.between(-0.5, 0.5), 0, -0.75]
    : [random.between(-0.25, 0.3), 0, -0.08]
  // Long hair is listed twice, which gives it two of the five places in the pick.
  const looks: Looks = {
    style: design.pick(['long', 'tail', 'bob', 'long', 'braids'] as const),
    wind,
  }

  const torso = body.chest
  mesh.tube(
    torso,
    [
      [[0, 0.035, 0], 0.03],
      [[0, 0, 0], 0.095, 0.062],
      [[0, -0.11, 0.008], 0.098, 0.08],
      [[0, -0.23, 0], 0.07, 0.058],
      [[0, -0.34, 0], 0.09, 0.075],
    ],
    blouse,
    18,
  )
  mesh.tube(
    torso,
    [
      [[0, 0, 0], 0.03],
      [[0, 0.1, 0.005], 0.028],
    ],
    skin,
  )
  mesh.lathe(
    moved(torso, 0, 0.028, 0),
    [
      [0.034, 0.02],
      [0.07, -0.02],
      [0.1, -0.042],
    ],
    cloth,
    20,
  )
  for (const s of [-1, 1])
    mesh.ball(
      turned(moved(torso, s * 0.028, -0.035, 0.082), 0, 0, s * 24),
      [0.03, 0.015, 0.01],
      ribbon,
    )
  mesh.ball(moved(torso, 0, -0.035, 0.086), [0.01, 0.012, 0.012], ribbon)
  face(mesh, moved(body.head, 0, -0.005, 0.005), palette, paint, looks, design)

  // The skirt hangs from the waist, and lies on the lap when she sits.
  const waist =
    name === 'sit' ? turned(body.pelvis, -48) : turned(body.pelvis, wind[2] * -9, 0, wind[0] * 9)
  // Seated, the -48 degrees swing the hem forward over the thighs. Otherwise the wind tilts it: a
  // z of -0.75 becomes 6.75 degrees and carries the hem backwards.
  const length = design.between(0.24, 0.36)
  const wide = isMoving ? 0.27 : 0.22
  mesh.lathe(
    waist,
    [
      [0.07, 0.13],
      [0.1, 0.07],
      [0.165, -0.03],
      [wide * 0.86, -length * 0.55],
      [wide, -length],
      [wide * 0.97, -length - 0.004],
    ],
    cloth,
    54,
    0.13,
  )
  // The band hangs 0.012 below the hem and is slightly wider, so it shows beneath the skirt. Its
  // 54 and 0.13 repeat the skirt's values, so that both get the same outline.
  mesh.lathe(
    waist,
    [
      [wide * 0.965, -length * 0.93],
      [wide * 1.012, -length - 0.012],
    ],
    blouse,
    54,
    0.13,
  )
  mesh.lathe(
    waist,
    [
      [0.074, 0.14],
      [0.084, 0.12],
      [0.088, 0.09],
    ],
    ribbon,
    24,
  )

  for (const limb of body.arms) {
    const s = limb.side
    mesh.rod(limb.upper, [0.01, -0.09, -0.12], [0.038, 0.052, 0.036], blouse)
    mesh.rod(limb.upper, [-0.1, -0.22], [0.026, 0.023], skin)
    mesh.rod(limb.lower, [0, -0.08, -0.2], [0.023, 0.024, 0.016], skin)
    mesh.ball(moved(limb.end, 0, -0.028, 0), [0.018, 0.032, 0.012], skin)
    for (const i of [-1, 0, 1]) {
      // The middle finger is 0.006 longer than its neighbours.
      mesh.tube(
        limb.end,
        [
          [[i * 0.011, -0.04, 0], 0.006],
          [[i * 0.014, -0.078 - (i ? 0 : 0.006), 0.004], 0.0045],
        ],
        skin,
        6,
      )
    }
    mesh.tube(
      limb.end,
      [
        [[s * -0.014, -0.018, 0.004], 0.006],
        [[s * -0.03, -0.045, 0.01], 0.005],
      ],
      skin,
      6,
    )
  }
  for (const limb of body.legs) {
    mesh.rod(limb.upper, [-0.03, -0.18, -0.44], [0.056, 0.054, 0.039], skin)
    // The sock starts above the knee and is wider than the leg there, 0.048 against about 0.045,
    // so the skin doesn't show through.
    mesh.rod(limb.upper, [-0.33, -0.44], [0.048, 0.041], socks)
    // The middle ring is thicker and set 0.012 back, which forms the calf.
    mesh.tube(
      limb.lower,
      [
        [[0, 0, 0], 0.04],
        [[0, -0.12, -0.012], 0.045],
        [[0, -0.42, 0], 0.025],
      ],
      socks,
    )
    mesh.tube(
      limb.end,
      [
        [[0, -0.012, -0.03], 0.03, 0.03],
        [[0, -0.022, 0.05], 0.032, 0.026],
        [[0, -0.03, 0.1], 0.026, 0.018],
      ],
      shoes,
    )
  }
  if (name === 'sit') stool(mesh, body.pelvis, palette, 0.07)
  const soles = mesh.lowest()
  if (name === 'slash' || name === 'guard') sword(mesh, body.grip, palette, { size: 0.85 })
  return { lift: body.lift, soles }
}
