/*
 * Assembles a robot from tapered blocks set on the joint frames of a posed skeleton. Eye colour,
 * bulk, head and backpack are drawn from the design stream in an order that does not depend on the
 * pose, and the draws for the weapons come last, so the body keeps its shape from shot to shot.
 * The random stream goes to the skeleton alone. The soles are measured between the body and the
 * weapons.
 */
import type { Random } from '../../random'
import type { Mesh } from '../mesh'
import { pose } from '../skeleton'
import { moved, turned, type Frame } from '../space'
import { PAINTS } from '../surfaces'

import type { Sculptor } from './sculptor'
import { stool } from './stool'
import { rifle, shield, sword } from './weapons'

/**
 * The blocks are sized to these lengths: a shin of 0.46 carries a shell 0.39 high centred at
 * -0.23, which leaves 0.035 free for the joint at either end.
 */
const BUILD = {
  thigh: 0.4,
  shin: 0.46,
  hips: 0.13,
  torso: 0.36,
  shoulders: 0.27,
  upperArm: 0.24,
  foreArm: 0.26,
  neck: 0.12,
}

/** An armoured machine of plates over a dark frame. Each design keeps its own shape in all shots. */
export const mecha: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const armour = palette.add(main, 0.42, { pattern: 'panels' })
  const plain = palette.add(second, 0.4, { pattern: 'panels' })
  const detail = palette.add(accent, 0.45)
  const joint = palette.add('#33363c', 0.5, { metal: 0.5 })
  const eye = palette.add(design.pick(['#59e3ff', '#ffd23d', '#7dff8a', '#ff5a3d']), 0.4, {
    glow: 3,
  })
  // Widens the chest, the shoulder pads and the shin shells, so 1.2 makes the chest 0.48 wide
  // instead of 0.4. The joints do not move with it.
  const heavy = design.between(0.9, 1.2)
  const body = pose(BUILD, name, random)
  // The offset follows the axes of the frame it is given, so turning the frame first swings the
  // block around the joint as well as tilting it. The skirt plates and chest vents rely on this.
  const box = (
    f: Frame,
    at: [number, number, number],
    size: [number, number, number],
    surface: number,
    top: [number, number] = [1, 1],
  ) => mesh.block(moved(f, ...at), size, surface, { cut: 0.13, top })

  // Torso: waist, chest with vents, collar.
  mesh.rod(body.pelvis, [-0.02, 0.16], [0.08, 0.075], joint)
  box(body.pelvis, [0, -0.02, 0.01], [0.2, 0.14, 0.2], plain, [1.25, 1.1])
  box(body.pelvis, [0, -0.07, 0.115], [0.09, 0.17, 0.05], detail, [1.5, 1])
  for (const s of [-1, 1]) {
    box(
      turned(body.pelvis, 0, 0, s * 9),
      [s * 0.13, -0.09, 0.1],
      [0.13, 0.2, 0.05],
      armour,
      [0.85, 1],
    )
    box(
      turned(body.pelvis, 0, 0, s * 22),
      [s * 0.19, -0.09, -0.01],
      [0.05, 0.22, 0.17],
      plain,
      [1, 0.8],
    )
  }
  const chest = body.chest
  box(chest, [0, -0.16, 0.01], [0.26, 0.15, 0.2], plain, [1.35, 1.15])
  box(chest, [0, -0.02, 0.02], [0.4 * heavy, 0.2, 0.28], armour, [0.82, 0.7])
  for (const s of [-1, 1]) {
    box(turned(chest, -14), [s * 0.11, -0.03, 0.15], [0.12, 0.09, 0.05], detail, [0.8, 0.8])
    // Three slats 0.028 apart. Their fronts reach 0.19 while the panel behind ends at 0.175, so
    // they stand out as ridges.
    for (const i of [0, 1, 2])
      box(turned(chest, -14), [s * 0.11, -0.06 + i * 0.028, 0.18], [0.09, 0.009, 0.02], joint)
  }
  box(chest, [0, -0.06, 0.16], [0.075, 0.12, 0.06], plain, [1.3, 0.8])
  mesh.ball(moved(chest, 0, -0.04, 0.19), [0.022, 0.022, 0.014], eye)
  box(chest, [0, 0.09, 0], [0.17, 0.05, 0.17], plain, [0.8, 0.8])

  head(mesh, moved(body.head, 0, 0.04, 0), { armour, plain, detail, joint, eye }, design)
  // The backpack gets an eye surface of its own, because there it colours the thruster glow and
  // not the lenses.
  backpack(
    mesh,
    chest,
    { armour, plain, detail, joint, eye: palette.add('#6fd0ff', 0.3, { glow: 1.6 }) },
    design,
  )

  for (const limb of body.arms) {
    const s = limb.side
    mesh.ball(moved(limb.upper, 0, 0, 0), [0.07, 0.07, 0.07], joint)
    const pad = turned(limb.upper, 0, 0, s * 6)
    box(pad, [s * 0.05, 0.02, 0], [0.19 * heavy, 0.2, 0.23], armour, [0.7, 0.75])
    // The offset grows with the bulk too, so the band keeps its place near the edge of a wider
    // pad.
    box(pad, [s * 0.09 * heavy, 0.0, 0], [0.13, 0.07, 0.25], detail)
    mesh.rod(limb.upper, [-0.05, -0.24], [0.045, 0.045], joint)
    box(limb.upper, [0, -0.14, 0], [0.1, 0.12, 0.11], plain)
    mesh.ball(limb.lower, [0.055, 0.055, 0.055], joint)
    box(limb.lower, [s * 0.01, -0.13, 0.005], [0.13, 0.2, 0.14], armour, [0.78, 0.85])
    box(limb.lower, [s * 0.06, -0.11, 0], [0.04, 0.22, 0.09], plain, [1, 0.6])
    box(limb.end, [0, -0.035, 0], [0.07, 0.08, 0.075], joint)
    box(limb.end, [s * 0.022, -0.045, 0.0], [0.05, 0.07, 0.09], plain)
  }
  for (const limb of body.legs) {
    const s = limb.side
    mesh.ball(limb.upper, [0.075, 0.075, 0.075], joint)
    mesh.rod(limb.upper, [0, -0.4], [0.055, 0.05], joint)
    box(limb.upper, [s * 0.005, -0.2, 0.005], [0.145, 0.25, 0.17], plain, [1.12, 1.05])
    mesh.ball(limb.lower, [0.065, 0.065, 0.065], joint)
    box(limb.lower, [0, 0.01, 0.07], [0.11, 0.14, 0.07], detail, [0.7, 0.6])
    box(limb.lower, [0, -0.23, 0.0], [0.21 * heavy, 0.39, 0.22], armour, [0.68, 0.76])
    box(limb.lower, [0, -0.24, 0.1], [0.1, 0.28, 0.06], plain, [0.7, 0.7])
    box(limb.lower, [0, -0.22, -0.11], [0.11, 0.17, 0.07], joint, [0.8, 0.6])
    const foot = limb.end
    mesh.ball(foot, [0.06, 0.05, 0.06], joint)
    box(foot, [0, -0.02, 0.06], [0.16, 0.11, 0.32], armour, [0.7, 0.62])
    box(foot, [0, -0.035, 0.19], [0.165, 0.075, 0.09], detail, [0.8, 0.6])
    box(foot, [0, -0.03, -0.09], [0.12, 0.08, 0.07], plain, [0.7, 0.7])
  }

  if (name === 'sit') stool(mesh, body.pelvis, palette)
  // Taken with the stool already in place and before the weapons, so a low blade or barrel cannot
  // pass for the feet.
  const soles = mesh.lowest()
  // Three poses hold the sword, a wave leaves the hand empty, and the remaining poses carry the
  // rifle.
  if (name === 'slash' || name === 'guard' || name === 'leap') {
    // This draw and the one for the standing shield are made once the body is finished, so neither
    // can shift its shape. With the same design stream, slash, guard and leap get the same glow.
    sword(mesh, body.grip, palette, { size: 1.05, glow: design.pick(['', '#5fd8ff', '#ffb14a']) })
  } else if (name !== 'wave') rifle(mesh, body.grip, palette, 1.1)
  // A guard settles the test before the draw, so the design is read here for a standing pose
  // alone; a value below 0.6 adds the shield.
  if (name === 'guard' || (name === 'stand' && design() < 0.6)) {
    shield(mesh, body.arms[0].lower, armour, plain, 1.05)
  }
  return { lift: body.lift, soles }
}

interface Parts {
  armour: number
  plain: number
  detail: number
  joint: number
  eye: number
}

function head(mesh: Mesh, f: Frame, parts: Parts, design: Random) {
  mesh.tube(
    f,
    [
      [[0, -0.1, -0.01], 0.04],
      [[0, 0, 0], 0.04],
    ],
    parts.joint,
  )
  mesh.block(moved(f, 0, 0.05, 0), [0.135, 0.13, 0.16], parts.armour, {
    cut: 0.22,
    top: [0.7, 0.7],
  })
  // The dark recess reaches 0.095, past the shell's 0.08, and the bar-shaped eye reaches 0.101, so
  // each shows in front of the one behind.
  mesh.block(moved(f, 0, 0.035, 0.06), [0.11, 0.06, 0.07], parts.joint)
  mesh.block(moved(f, 0, -0.015, 0.065), [0.085, 0.055, 0.06], parts.plain, { top: [1.2, 0.8] })
  // Zero gives one bar, 1 a lens slightly off centre, and higher values two slanted eyes with a
  // crest on top.
  const kind = design.whole(0, 3)
  if (kind === 0) mesh.block(moved(f, 0, 0.038, 0.094), [0.095, 0.022, 0.014], parts.eye)
  else if (kind === 1) mesh.ball(moved(f, 0.012, 0.038, 0.096), [0.022, 0.022, 0.012], parts.eye)
  else {
    for (const s of [-1, 1]) {
      mesh.block(
        turned(moved(f, s * 0.027, 0.038, 0.095), 0, 0, s * 12),
        [0.036, 0.015, 0.012],
        parts.eye,
      )
    }
  }
  for (const s of [-1, 1]) {
    mesh.block(moved(f, s * 0.078, 0.045, -0.005), [0.03, 0.08, 0.09], parts.plain, {
      top: [0.8, 0.7],
    })
    // There is one aerial at most, on the positive side, and none with the single lens. The kind
    // comes from the design as well, so whether this height is drawn does not vary with the pose.
    if (kind !== 1 && s > 0) {
      const tip = design.between(0.1, 0.22)
      mesh.tube(
        f,
        [
          [[s * 0.085, 0.07, -0.01], 0.012],
          [[s * 0.1, 0.07 + tip, -0.07], 0.003],
        ],
        parts.detail,
        6,
      )
    }
  }
  if (kind > 1)
    mesh.block(moved(f, 0, 0.125, 0.0), [0.025, 0.06, 0.13], parts.detail, { top: [0.6, 0.5] })
}

function backpack(mesh: Mesh, chest: Frame, parts: Parts, design: Random) {
  // Zero gives wings, 1 a pair of guns, and anything else upright fins; the thrusters are common
  // to them.
  const kind = design.whole(0, 2)
  mesh.block(moved(chest, 0, -0.04, -0.17), [0.24, 0.24, 0.12], parts.plain, { top: [0.8, 0.8] })
  for (const s of [-1, 1]) {
    mesh.tube(
      moved(chest, s * 0.08, -0.16, -0.2),
      [
        [[0, 0, 0], 0.034],
        [[0, -0.09, -0.02], 0.048],
      ],
      parts.joint,
    )
    mesh.ball(moved(chest, s * 0.08, -0.275, -0.225), [0.036, 0.014, 0.036], parts.eye)
    if (kind === 0) {
      const wing = turned(moved(chest, s * 0.12, 0.06, -0.22), 12, s * 30, s * -38)
      mesh.plate(
        wing,
        [
          [0, -0.06],
          [s * 0.16, -0.04],
          [s * 0.62, 0.16],
          [s * 0.5, 0.2],
          [0, 0.08],
        ],
        0.03,
        parts.armour,
        0.2,
      )
      // Built in the frame of the large wing, so it follows that wing's three turns and adds just
      // its own tilt.
      mesh.plate(
        turned(moved(wing, 0, -0.06, 0), 0, 0, s * -26),
        [
          [0, -0.05],
          [s * 0.42, 0.03],
          [s * 0.36, 0.07],
          [0, 0.05],
        ],
        0.026,
        parts.detail,
        0.2,
      )
    } else if (kind === 1) {
      // Turning by -78 brings the frame's downward axis almost level and forward, so the rod from
      // -0.1 to -0.4 becomes a barrel facing ahead.
      const gun = turned(moved(chest, s * 0.17, 0.12, -0.16), -78, 0, 0)
      mesh.block(gun, [0.08, 0.3, 0.09], parts.armour, { top: [0.8, 0.8] })
      mesh.rod(gun, [-0.1, -0.4], [0.024, 0.024], parts.joint)
    } else {
      const fin = turned(moved(chest, s * 0.13, 0.02, -0.24), 24, 0, s * -14)
      mesh.block(fin, [0.09, 0.44, 0.1], parts.armour, { top: [0.6, 0.5] })
      mesh.block(moved(fin, 0, -0.2, 0), [0.1, 0.06, 0.12], parts.detail)
    }
  }
}
