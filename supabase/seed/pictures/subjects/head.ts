/*
 * Builds a cartoon head from balls, tubes and a lathed skull, placed in the frame it is given. The
 * surfaces go into the palette first, because the mesh calls refer to them by the numbers it
 * returns; the features follow and the hair comes last. The design stream is read in a fixed
 * order, eye colour, smile, then eleven lengths of back hair, so a sleeping or hatted head makes
 * the same draws as a bare one.
 */
import type { Random } from '../../random'
import type { Mesh, Ring } from '../mesh'
import type { Paint } from '../scene'
import { moved, turned, type Frame, type Vector } from '../space'
import type { Palette } from '../surfaces'

const HAIR: Record<Paint, string> = {
  crimson: '#2b2226',
  navy: '#3b2a22',
  ivory: '#b08a5c',
  olive: '#8a4a2a',
  violet: '#5d4a86',
  gold: '#6b4226',
  mint: '#a5754a',
  black: '#c9c6cc',
  sky: '#86bfe4',
  rose: '#e3a0ae',
  copper: '#4a3026',
  grey: '#55505a',
}
const EYES = ['#3f7fb8', '#4d9a68', '#8a5a34', '#8353a8', '#c0583e', '#2f8f96']

export interface Looks {
  /**
   * Sets the lengths of the side and back locks; tail and braids also add hair of their own.
   */
  style: 'long' | 'bob' | 'tail' | 'braids' | 'short'
  /** Where the wind takes the hair. */
  wind: Vector
  /**
   * Leaves out the cap of hair, while the fringe and the loose locks are still built.
   */
  isHatted?: boolean
  isAsleep?: boolean
}

/** A painted face under sculpted hair, about a quarter of a unit high, looking along +z. */
export function face(
  mesh: Mesh,
  f: Frame,
  palette: Palette,
  paint: Paint,
  looks: Looks,
  design: Random,
) {
  const skin = palette.add('#f2c9ae', 0.12, { soft: 0.8 })
  const hair = palette.add(HAIR[paint], 0.42)
  const white = palette.add('#fbf8f4', 0.3)
  const iris = palette.add(design.pick(EYES), 0.5)
  const dark = palette.add('#2a1f26', 0.4)
  const spark = palette.add('#ffffff', 0.2, { glow: 0.5 })
  const blush = palette.add('#ee9f92', 0.1, { soft: 0.8 })
  const lips = palette.add('#b4564f', 0.2)

  mesh.lathe(
    f,
    [
      [0.002, 0.218],
      [0.06, 0.203],
      [0.096, 0.155],
      [0.106, 0.112],
      [0.102, 0.078],
      [0.086, 0.042],
      [0.058, 0.012],
      [0.026, -0.005],
      [0.002, -0.008],
    ],
    skin,
    36,
  )
  mesh.ball(moved(f, 0, 0.066, 0.0975), [0.0045, 0.004, 0.004], skin)
  for (const s of [-1, 1]) {
    const eye = turned(moved(f, s * 0.043, 0.094, 0.0905), 0, s * 20)
    if (looks.isAsleep) mesh.ball(moved(eye, 0, -0.008, 0.004), [0.024, 0.004, 0.008], dark)
    else {
      // Each of these layers reaches a little further forward than the one before, or it would be
      // hidden: the fronts lie at 0.011 for the white, 0.014 for the iris, 0.0155 for the pupil
      // and 0.016 for the larger spark.
      mesh.ball(eye, [0.025, 0.03, 0.011], white)
      mesh.ball(moved(eye, 0, -0.002, 0.0035), [0.0175, 0.026, 0.0105], iris)
      mesh.ball(moved(eye, 0, 0.001, 0.007), [0.009, 0.015, 0.0085], dark)
      // The offsets are not multiplied by s, so the sparks sit on the same side in both eyes, as
      // if from one light.
      mesh.ball(moved(eye, 0.006, 0.011, 0.011), [0.0055, 0.0065, 0.005], spark)
      mesh.ball(moved(eye, -0.006, -0.012, 0.0105), [0.003, 0.0035, 0.004], spark)
    }
    mesh.tube(
      eye,
      [
        [[-0.027, 0.018, 0.003], 0.0025],
        [[-0.012, 0.03, 0.008], 0.0045],
        [[0.012, 0.03, 0.008], 0.0045],
        [[0.028, 0.017, 0.002], 0.0025],
      ],
      dark,
      6,
    )
    mesh.tube(
      eye,
      [
        [[-s * 0.016, 0.055, 0.008], 0.0022],
        [[s * 0.018, 0.049, 0.002], 0.0018],
      ],
      hair,
      5,
    )
    mesh.ball(turned(moved(f, s * 0.064, 0.056, 0.067), 0, s * 42), [0.016, 0.008, 0.006], blush)
  }
  // The corners rise and the middle sinks by 0.6 of this value, so 0.007 gives a curve 0.0084
  // deep.
  const smile = design.pick([0.002, 0.005, 0.007])
  mesh.tube(
    f,
    [
      [[-0.014, 0.036 + smile * 0.6, 0.0822], 0.0018],
      [[0, 0.036 - smile * 0.6, 0.0848], 0.0026],
      [[0.014, 0.036 + smile * 0.6, 0.0822], 0.0018],
    ],
    lips,
    6,
  )
  wearHair(mesh, f, hair, looks, design)
}

function wearHair(mesh: Mesh, f: Frame, hair: number, looks: Looks, design: Random) {
  const { style, wind } = looks
  if (!looks.isHatted) {
    mesh.ball(
      moved(f, 0, 0.118, -0.008),
      [0.121, 0.124, 0.124],
      hair,
      ([x, y, z]) => z < 0.18 + Math.abs(x) * 0.2 || y > 0.5,
    )
  }
  // The fringe falls from the crown over the forehead, in locks of uneven length.
  for (let i = -4; i <= 4; i++) {
    const x = i / 4
    // The cosine makes the ends uneven without a draw from the design: the middle lock stops at
    // 0.136 and its neighbours near 0.112.
    const low = 0.118 + 0.018 * Math.cos(i * 2.1) + Math.abs(x) * 0.012
    mesh.tube(
      f,
      [
        [[x * 0.04, 0.232, 0.028], 0.02, 0.012],
        [[x * 0.085, 0.2, 0.092 - Math.abs(x) * 0.03], 0.024, 0.011],
        [[x * 0.105, low + 0.03, 0.117 - Math.abs(x) * 0.036], 0.018, 0.008],
        [[x * 0.106 + 0.008, low, 0.114 - Math.abs(x) * 0.036], 0.002],
      ],
      hair,
      8,
    )
  }
  // The outward drift grows evenly along the lock but the wind grows with the square, so at t =
  // 0.3 it has 0.09 of its full push and the roots hardly move. Wind also shortens the fall, and
  // the sine takes its phase from the root's x so that the locks do not all wave in step.
  const lock = (from: Vector, length: number, width: number, out: Vector) => {
    const path = [0, 0.3, 0.65, 1].map((t): Ring => [
      [
        from[0] + out[0] * t * length + wind[0] * t * t * length,
        from[1] - t * length * (1 - 0.4 * Math.hypot(wind[0], wind[2]) * t),
        from[2] +
          out[2] * t * length +
          wind[2] * t * t * length +
          Math.sin(t * 4 + from[0] * 20) * 0.012,
      ],
      t === 1 ? 0.002 : width * (1 - t * 0.35),
      t === 1 ? 0.002 : width * 0.6 * (1 - t * 0.3),
    ])
    mesh.tube(f, path, hair, 8)
  }
  const side = { long: 0.26, bob: 0.13, tail: 0.16, braids: 0.12, short: 0.08 }[style]
  for (const s of [-1, 1]) {
    lock([s * 0.106, 0.14, 0.052], side, 0.019, [s * 0.03, 0, 0.02])
    lock([s * 0.114, 0.15, 0.02], side * 0.9, 0.024, [s * 0.05, 0, 0])
  }
  const back = { long: 0.52, bob: 0.15, tail: 0.09, braids: 0.09, short: 0.08 }[style]
  for (let i = -5; i <= 5; i++) {
    const angle = (i / 5) * 1.35
    lock(
      [Math.sin(angle) * 0.1, 0.12, -0.02 - Math.cos(angle) * 0.085],
      back * design.between(0.9, 1.08),
      0.034,
      [Math.sin(angle) * 0.12, 0, -0.08],
    )
  }
  if (style === 'tail') {
    for (let i = -2; i <= 2; i++) lock([i * 0.012, 0.2, -0.13], 0.44, 0.036, [i * 0.06, 0, -0.28])
  } else if (style === 'braids') {
    for (const s of [-1, 1]) {
      for (let i = 0; i < 6; i++) {
        const t = i / 5
        // The beads are 0.05 apart in height and reach 0.03 up and down, so they overlap into one
        // braid.
        mesh.ball(
          moved(f, s * (0.11 + t * 0.03) + wind[0] * t * 0.1, 0.06 - t * 0.25, -0.02 + t * 0.05),
          [0.03 - t * 0.008, 0.03, 0.028],
          hair,
        )
      }
    }
  }
}
