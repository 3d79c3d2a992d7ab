/*
 * Builds a small figure by hanging solids on the frames that a posed skeleton returns. The head
 * frame is enlarged first, and both the face and the hat are drawn in it, so their sizes are in
 * head units while the clothes use plain ones. The paint picks the colours, the headgear and in
 * part the hair. The stool is added before the lowest point of the mesh is read, so that it counts
 * towards the returned soles.
 */
import type { Mesh } from '../mesh'
import { pose } from '../skeleton'
import { moved, turned, within, type Frame } from '../space'
import { PAINTS } from '../surfaces'

import { face } from './head'
import type { Sculptor } from './sculptor'
import { stool } from './stool'

/**
 * Limb lengths for the skeleton. The rods drawn below repeat them by hand, such as -0.17 for the
 * thigh and -0.14 for the upper arm, so a change here needs the same change there or gaps open at
 * the joints.
 */
const BUILD = {
  thigh: 0.17,
  shin: 0.17,
  hips: 0.075,
  torso: 0.28,
  shoulders: 0.13,
  upperArm: 0.14,
  foreArm: 0.13,
  neck: 0.03,
}
const HEAD = 2.75

/** A small person with a large head, dressed for the trade that the paint stands for. */
export const chibi: Sculptor = (mesh, palette, paint, name, random, design) => {
  const [main, second, accent] = PAINTS[paint]
  const coat = palette.add(main, paint === 'gold' ? 0.6 : 0.22)
  const light = palette.add(second, 0.22)
  const trim = palette.add(accent, 0.3)
  const skin = palette.add('#f4cdb2', 0.15, { soft: 0.8 })
  const shoes = palette.add('#5b3a2a', 0.4)
  const body = pose(BUILD, name, random)
  // The twelve numbers are three rows of four: HEAD on the diagonal scales all axes alike, and the
  // zero in each last column adds no shift. A hat part 0.2 up in this frame therefore sits 0.55
  // above its origin.
  const big: Frame = within(moved(body.head, 0, -0.02, 0.01), [
    HEAD,
    0,
    0,
    0,
    0,
    HEAD,
    0,
    0,
    0,
    0,
    HEAD,
    0,
  ])
  // A paint that isn't listed, such as sky, gives undefined here, and wearHat then takes its last
  // branch and pins on a flower.
  const hat = { gold: 'hood', mint: 'brim', ivory: 'scarf', navy: 'cap', crimson: 'bobble' }[
    paint as string
  ]
  // The style is picked from design only when neither the hood nor sky has settled it, so those
  // paints use one draw fewer before face receives the same generator.
  face(
    mesh,
    big,
    palette,
    paint,
    {
      style:
        hat === 'hood'
          ? 'short'
          : paint === 'sky'
            ? 'bob'
            : design.pick(['bob', 'short', 'tail'] as const),
      wind: [random.between(-0.2, 0.2), 0, -0.1],
      isHatted: hat === 'hood',
    },
    design,
  )
  wearHat(mesh, big, hat, { coat, light, trim })

  const torso = body.chest
  // The coat is one turned profile, given from the collar down. The last two points fold the hem
  // inwards, from 0.175 to 0.165 and then 0.05, which closes the underside.
  mesh.lathe(
    moved(torso, 0, -0.3, 0),
    [
      [0.05, 0.33],
      [0.115, 0.28],
      [0.135, 0.14],
      [0.175, -0.02],
      [0.165, -0.035],
      [0.05, -0.035],
    ],
    coat,
    28,
  )
  mesh.plate(
    moved(torso, 0, -0.17, 0.128),
    [
      [-0.06, 0.09],
      [0.06, 0.09],
      [0.085, -0.11],
      [-0.085, -0.11],
    ],
    0.03,
    light,
    0.1,
  )
  for (const y of [-0.09, -0.16, -0.23])
    mesh.ball(moved(torso, 0, y, 0.148), [0.012, 0.012, 0.008], trim)
  mesh.tube(
    torso,
    [
      [[-0.09, 0.0, 0.07], 0.028],
      [[0, -0.015, 0.11], 0.03],
      [[0.09, 0, 0.07], 0.028],
    ],
    trim,
  )

  for (const limb of body.arms) {
    mesh.rod(limb.upper, [0, -0.14], [0.05, 0.052], coat)
    mesh.rod(limb.lower, [0, -0.1], [0.052, 0.058], coat)
    // The cuff is slightly wider than the sleeve, 0.06 against 0.058, so it stands out instead of
    // sharing a surface with it.
    mesh.rod(limb.lower, [-0.1, -0.115], [0.06, 0.06], light)
    mesh.ball(moved(limb.end, 0, -0.025, 0), [0.044, 0.048, 0.036], skin)
    mesh.ball(moved(limb.end, 0.03, -0.01, 0.024), [0.016, 0.024, 0.016], skin)
  }
  for (const limb of body.legs) {
    mesh.rod(limb.upper, [0.02, -0.17], [0.07, 0.06], light)
    mesh.rod(limb.lower, [0, -0.13], [0.06, 0.058], light)
    mesh.tube(
      limb.end,
      [
        [[0, 0.005, -0.02], 0.06],
        [[0, -0.01, 0.06], 0.056, 0.045],
      ],
      shoes,
    )
  }
  if (name === 'sit') stool(mesh, body.pelvis, palette, 0.08)
  const soles = mesh.lowest()
  return { lift: body.lift, soles }
}

/** Sits on the head's own frame, in which a face is a quarter of a unit high. */
function wearHat(
  mesh: Mesh,
  f: Frame,
  kind: string | undefined,
  colors: { coat: number; light: number; trim: number },
) {
  const { coat, light, trim } = colors
  // Tilting by -14 lifts the front edge of the hat clear of the face and lowers the back.
  const crown = turned(moved(f, 0, 0.165, -0.02), -14)
  // Tells the ball which part to keep. The limit is a share of the radius and not a length, so
  // -0.1 leaves the upper half and a narrow band below the middle.
  const above = ([, y]: readonly number[]) => y! > -0.1
  if (kind === 'hood') {
    // Keeps the back and sides of the ball through the z test and the top through the y test,
    // which leaves an opening for the face.
    mesh.ball(
      moved(f, 0, 0.115, -0.012),
      [0.14, 0.143, 0.142],
      coat,
      ([x, y, z]) => z < 0.42 - Math.abs(x) * 0.1 || y > 0.66,
    )
    mesh.tube(
      f,
      Array.from({ length: 15 }, (_, i) => {
        // Dividing by 14 with 15 points makes the last one fall on the first, so the trim closes
        // into a loop round the opening.
        const a = (i / 14) * Math.PI * 2
        return [
          [Math.sin(a) * 0.117, 0.11 + Math.cos(a) * 0.105, 0.062 - Math.cos(a) * 0.012],
          0.011,
        ]
      }),
      light,
      8,
    )
    for (const s of [-1, 1]) mesh.ball(moved(f, s * 0.075, 0.25, 0), [0.03, 0.034, 0.02], coat)
  } else if (kind === 'brim') {
    mesh.ball(crown, [0.127, 0.1, 0.13], light, above)
    mesh.lathe(
      crown,
      [
        [0.12, 0.006],
        [0.19, -0.012],
        [0.192, -0.018],
        [0.12, -0.006],
      ],
      light,
      32,
    )
    mesh.lathe(
      crown,
      [
        [0.129, 0.03],
        [0.131, 0.002],
      ],
      trim,
      32,
    )
  } else if (kind === 'scarf') {
    mesh.ball(crown, [0.13, 0.092, 0.132], trim, above)
    for (const s of [-1, 1])
      mesh.ball(turned(moved(f, s * 0.04, 0.2, -0.15), 0, 0, s * 35), [0.044, 0.02, 0.014], trim)
  } else if (kind === 'cap') {
    mesh.ball(crown, [0.13, 0.088, 0.132], coat, above)
    // Turned by 80 degrees, the outline's y axis points almost straight forward, so its 0.07
    // becomes the reach of the peak.
    mesh.plate(
      turned(moved(crown, 0, 0.002, 0.14), 80),
      [
        [-0.09, -0.03],
        [0.09, -0.03],
        [0.07, 0.05],
        [0, 0.07],
        [-0.07, 0.05],
      ],
      0.012,
      coat,
      0.1,
    )
  } else if (kind === 'bobble') {
    mesh.ball(crown, [0.132, 0.11, 0.134], coat, above)
    mesh.lathe(
      crown,
      [
        [0.134, 0.028],
        [0.142, 0.012],
        [0.138, -0.012],
      ],
      light,
      32,
    )
    mesh.ball(moved(crown, 0, 0.125, 0), [0.036, 0.036, 0.036], light)
  } else {
    for (let i = 0; i < 5; i++) {
      // Five petals sit 72 degrees apart on a circle of 0.02; the last ball of the flower is its
      // centre, set slightly further forward.
      const a = (i / 5) * 6.28
      mesh.ball(
        moved(f, 0.09 + Math.cos(a) * 0.02, 0.2 + Math.sin(a) * 0.02, 0.07),
        [0.014, 0.014, 0.009],
        trim,
      )
    }
    mesh.ball(moved(f, 0.09, 0.2, 0.078), [0.01, 0.01, 0.008], light)
  }
}
