/*
 * Models an armed soldier by hanging simple solids on the frames that the skeleton returns for the
 * requested pose. Surfaces are registered first, then trunk, pack, head, arms and legs are added
 * in the local axes of their frames, so the pose carries them along. The last steps depend on
 * their order: the crate needs finished legs, and the sole height is read before the rifle goes
 * in.
 */
import { pose } from '../skeleton'
import { moved, turned } from '../space'
import { PAINTS } from '../surfaces'

import type { Sculptor } from './sculptor'
import { stool } from './stool'
import { rifle } from './weapons'

/**
 * The solids below repeat these lengths by hand: the body tube ends at -0.42 like torso, the
 * sleeve at -0.26 like upperArm and the thigh at -0.43. Change both together, or the parts no
 * longer meet at the joints.
 */
const BUILD = {
  thigh: 0.43,
  shin: 0.43,
  hips: 0.09,
  torso: 0.42,
  shoulders: 0.17,
  upperArm: 0.26,
  foreArm: 0.24,
  neck: 0.1,
}

/** A scout in fatigues: helmet with a visor, vest with pouches, a heavy pack. */
export const trooper: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const cloth = palette.add(main, 0.06, { pattern: 'stone' })
  const gear = palette.add(paint === 'olive' ? '#8a7c58' : second, 0.14)
  const hard = palette.add(main, 0.4, { pattern: 'panels' })
  const dark = palette.add('#2b2c30', 0.3)
  const visor = palette.add(design.pick(['#f2a23a', '#48c7d8', '#3b4350']), 0.95, { glow: 0.25 })
  const mark = palette.add(accent, 0.3)
  const body = pose(BUILD, name, random)
  const { chest, pelvis, head } = body

  mesh.tube(
    chest,
    [
      [[0, 0.04, 0], 0.05],
      [[0, 0, 0], 0.14, 0.09],
      [[0, -0.16, 0], 0.135, 0.1],
      [[0, -0.42, 0], 0.125, 0.1],
    ],
    cloth,
    18,
  )
  mesh.block(moved(chest, 0, -0.13, 0.01), [0.29, 0.27, 0.24], gear, {
    cut: 0.16,
    top: [0.85, 0.8],
  })
  for (const x of [-0.085, 0, 0.085]) {
    mesh.block(moved(chest, x, -0.19, 0.14), [0.07, 0.11, 0.05], gear, { cut: 0.2 })
    mesh.block(moved(chest, x, -0.145, 0.152), [0.074, 0.035, 0.04], dark, { cut: 0.2 })
  }
  mesh.block(moved(chest, 0.09, -0.04, 0.12), [0.05, 0.07, 0.035], dark, { cut: 0.2 })
  mesh.tube(
    chest,
    [
      [[0.1, 0, 0.1], 0.005],
      [[0.11, 0.2, 0.07], 0.003],
    ],
    dark,
    6,
  )
  mesh.block(moved(chest, 0, -0.12, -0.19), [0.3, 0.36, 0.16], cloth, { cut: 0.25 })
  mesh.tube(
    moved(chest, 0, 0.1, -0.19),
    [
      [[-0.17, 0, 0], 0.055],
      [[0.17, 0, 0], 0.055],
    ],
    gear,
  )
  mesh.lathe(
    pelvis,
    [
      [0.13, 0.05],
      [0.137, 0.02],
      [0.13, -0.01],
    ],
    dark,
  )
  for (const s of [-1, 1])
    mesh.block(moved(pelvis, s * 0.135, -0.03, 0.03), [0.05, 0.11, 0.11], gear, { cut: 0.2 })

  mesh.ball(moved(head, 0, 0.09, 0), [0.085, 0.1, 0.09], dark)
  // The test sees points in units of the ball's radii, since z > 0.2 could not occur with a radius
  // of 0.13. In front the shell ends at about y 0.1 to leave the face open; elsewhere it runs down
  // to about -0.45.
  mesh.ball(
    moved(head, 0, 0.135, -0.005),
    [0.118, 0.112, 0.13],
    hard,
    ([x, y, z]) => y > (z > 0.2 ? 0.1 : -0.45) - Math.abs(x) * 0.05,
  )
  // Its front reaches z 0.022 + 0.086 = 0.108, between the dark head at 0.09 and the helmet at
  // 0.13 - 0.005 = 0.125, so it covers the face yet stays behind the helmet's front.
  mesh.ball(moved(head, 0, 0.1, 0.022), [0.09, 0.052, 0.086], visor)
  mesh.block(moved(head, 0, 0.035, 0.075), [0.075, 0.06, 0.06], gear, { cut: 0.25 })
  for (const s of [-1, 1]) {
    mesh.tube(
      head,
      [
        [[s * 0.03, 0.03, 0.1], 0.02],
        [[s * 0.045, 0.02, 0.125], 0.02],
      ],
      dark,
      10,
    )
    mesh.ball(moved(head, s * 0.105, 0.085, 0), [0.025, 0.04, 0.04], dark)
  }
  mesh.block(moved(head, 0.06, 0.22, 0.065), [0.035, 0.03, 0.05], dark)
  mesh.block(turned(moved(head, -0.1, 0.16, 0.04), 0, -64), [0.05, 0.03, 0.012], mark)

  for (const limb of body.arms) {
    const s = limb.side
    mesh.rod(limb.upper, [0, -0.13, -0.26], [0.062, 0.058, 0.046], cloth)
    mesh.block(moved(limb.upper, s * 0.045, -0.06, 0), [0.05, 0.13, 0.12], hard, { cut: 0.25 })
    mesh.block(moved(limb.upper, s * 0.072, -0.05, 0), [0.008, 0.04, 0.05], mark)
    mesh.ball(moved(limb.lower, 0, 0, -0.015), [0.052, 0.056, 0.05], dark)
    mesh.rod(limb.lower, [0, -0.21], [0.048, 0.037], cloth)
    mesh.ball(moved(limb.end, 0, -0.04, 0), [0.035, 0.05, 0.034], dark)
  }
  for (const limb of body.legs) {
    mesh.rod(limb.upper, [0.02, -0.2, -0.43], [0.095, 0.083, 0.06], cloth)
    mesh.block(moved(limb.upper, 0, -0.24, 0.06), [0.09, 0.12, 0.05], cloth, { cut: 0.25 })
    mesh.block(moved(limb.lower, 0, 0, 0.045), [0.1, 0.12, 0.06], hard, { cut: 0.3 })
    mesh.tube(
      limb.lower,
      [
        [[0, 0, 0], 0.06],
        [[0, -0.14, -0.01], 0.068],
        [[0, -0.28, 0], 0.055],
      ],
      cloth,
    )
    mesh.rod(limb.lower, [-0.27, -0.42], [0.056, 0.052], dark)
    mesh.tube(
      limb.end,
      [
        [[0, -0.005, -0.03], 0.052],
        [[0, -0.02, 0.08], 0.05, 0.04],
        [[0, -0.02, 0.12], 0.04, 0.034],
      ],
      dark,
    )
  }
  if (name === 'sit') stool(mesh, pelvis, palette, 0.1)
  // Read before the rifle, whose barrel may hang lower than the feet and would then pass for the
  // soles.
  const soles = mesh.lowest()
  if (name !== 'wave') rifle(mesh, body.grip, palette, 0.9)
  return { lift: body.lift, soles }
}
