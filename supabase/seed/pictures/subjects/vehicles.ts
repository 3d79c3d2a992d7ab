/*
 * Builds a car, a motorcycle and a spaceship from plates, tubes, balls and blocks, each with its
 * nose towards +z. A builder first registers surfaces in the palette, which answers with numbers,
 * then passes those numbers along with the solids it adds to the mesh. The car and the motorcycle
 * share one wheel routine; the motorcycle and the ship hang their bodies on a single frame, so
 * that the whole tilts together. The pose changes lamps, lean, flight angle, stand and lift, but
 * not the shape of the vehicle.
 */
import type { Random } from '../../random'
import type { Mesh, Ring } from '../mesh'
import type { Paint, Pose } from '../scene'
import { moved, ORIGIN, standing, turned, type Frame } from '../space'
import { PAINTS, type Palette } from '../surfaces'

/**
 * Sets tyre, hub and spokes around the origin of f, with the axle along its x. The tyre's centre
 * line runs at 0.8 of the radius and is 0.22 thick to either side, so it reaches 1.02 of the
 * radius: about 0.209 for the car's 0.205.
 */
function wheel(
  mesh: Mesh,
  f: Frame,
  radius: number,
  width: number,
  tyre: number,
  rim: number,
  spokes = 5,
) {
  // 29 points for 28 steps: the last falls on the first, which closes the ring.
  const ring = Array.from({ length: 29 }, (_, i): Ring => {
    const a = (i / 28) * Math.PI * 2
    return [[0, Math.sin(a) * radius * 0.8, Math.cos(a) * radius * 0.8], radius * 0.2, width / 2]
  })
  // The tube's first width lies across its path: towards the axle's side.
  mesh.tube(
    f,
    ring.map(([at]) => [at, width / 2, radius * 0.22]),
    tyre,
    12,
  )
  mesh.tube(
    f,
    [
      [[-width * 0.3, 0, 0], radius * 0.16],
      [[width * 0.3, 0, 0], radius * 0.16],
    ],
    rim,
  )
  // Spokes run out to 0.68 of the radius, past the tyre's inner edge at 0.8 - 0.22 = 0.58, so
  // their ends stay hidden in it.
  for (let i = 0; i < spokes; i++) {
    const a = (i / spokes) * Math.PI * 2
    mesh.tube(
      f,
      [
        [[0, 0, 0], radius * 0.09, width * 0.3],
        [
          [0, Math.sin(a) * radius * 0.68, Math.cos(a) * radius * 0.68],
          radius * 0.075,
          width * 0.3,
        ],
      ],
      rim,
      8,
    )
  }
}

/** A small sports car of no known make, longer than high, facing +z. */
export function car(mesh: Mesh, palette: Palette, paint: Paint, name: Pose, random: Random) {
  const [main, second, accent] = PAINTS[paint]
  const body = palette.add(main, 0.95)
  const stripe = palette.add(second, 0.9)
  const glass = palette.add('#11161c', 1)
  const dark = palette.add('#17181a', 0.35)
  const chrome = palette.add('#cfd4d8', 0.95, { metal: 0.95 })
  const lamp = palette.add('#fff3d0', 0.5, { glow: name === 'run' ? 3.2 : 1.2 })
  const tail = palette.add('#ff2a1c', 0.5, { glow: 1.6 })
  // Turns the plates so that an outline's x runs along the car's z and its y counts from a height
  // of 0.3. The foot of the windscreen at [0.72, 0.22] thus lands at z 0.72, y 0.52, next to the
  // lower end of the front pillars.
  const side = turned(standing([0, 0.3, 0]), 0, -90)
  const shell = (points: [number, number][], width: number, surface: number, cut = 0.1, y = 0) =>
    mesh.plate(moved(side, 0, y, 0), points, width, surface, cut)

  shell(
    [
      [-1.02, -0.1],
      [-1.05, 0.02],
      [-0.98, 0.13],
      [-0.55, 0.2],
      [-0.2, 0.24],
      [0.45, 0.25],
      [0.86, 0.24],
      [1.02, 0.16],
      [1.04, -0.04],
      [0.98, -0.12],
    ],
    0.86,
    body,
    0.05,
  )
  shell(
    [
      [-0.98, -0.16],
      [0.98, -0.16],
      [0.98, -0.06],
      [-0.98, -0.06],
    ],
    0.84,
    dark,
    0.03,
  )
  shell(
    [
      [-0.36, 0.2],
      [-0.1, 0.47],
      [0.3, 0.5],
      [0.72, 0.22],
    ],
    0.68,
    glass,
    0.16,
  )
  shell(
    [
      [-0.1, 0.455],
      [0, 0.5],
      [0.26, 0.515],
      [0.36, 0.47],
    ],
    0.54,
    body,
    0.18,
  )
  for (const s of [-1, 1]) {
    // The pillars are placed in world axes and not through shell, so they have to be moved by hand
    // when the glass outline changes.
    mesh.tube(
      ORIGIN,
      [
        [[s * 0.34, 0.52, 0.71], 0.017],
        [[s * 0.3, 0.795, 0.3], 0.017],
      ],
      body,
      8,
    )
    mesh.tube(
      ORIGIN,
      [
        [[s * 0.3, 0.765, -0.1], 0.018],
        [[s * 0.34, 0.5, -0.37], 0.022],
      ],
      body,
      8,
    )
    mesh.ball(standing([s * 0.46, 0.56, 0.26]), [0.05, 0.032, 0.036], body)
    mesh.ball(standing([s * 0.29, 0.36, 0.985]), [0.095, 0.056, 0.04], lamp)
    mesh.lathe(
      turned(standing([s * 0.29, 0.36, 0.98]), 90),
      [
        [0.098, 0.03],
        [0.108, 0.01],
      ],
      chrome,
    )
    mesh.block(standing([s * 0.29, 0.42, -1.03]), [0.2, 0.05, 0.03], tail)
    mesh.tube(
      ORIGIN,
      [
        [[s * 0.2, 0.19, -1.0], 0.028],
        [[s * 0.2, 0.19, -1.08], 0.028],
      ],
      chrome,
      10,
    )
    // The dark disc ends at x 0.436, just outside the flank at 0.43, and its radius of 0.245
    // leaves a dark ring around the tyre. The wheel spans x 0.325 to 0.475 and so stands out from
    // the disc.
    for (const z of [0.63, -0.62]) {
      // Dark arches, then the wheels in them.
      mesh.tube(
        ORIGIN,
        [
          [[s * 0.3, 0.215, z], 0.245],
          [[s * 0.436, 0.215, z], 0.245],
        ],
        dark,
        28,
      )
      wheel(
        mesh,
        turned(standing([s * 0.4, 0.205, z]), 0, s > 0 && z > 0 ? 12 : 0),
        0.205,
        0.15,
        dark,
        chrome,
      )
    }
    mesh.block(standing([s * 0.09, 0.545, 0.5]), [0.055, 0.012, 0.86], stripe, { cut: 0.3 })
    mesh.block(standing([s * 0.43, 0.44, -0.02]), [0.012, 0.014, 1.1], chrome)
    for (const z of [0.34, -0.3])
      mesh.block(standing([s * 0.43, 0.36, z]), [0.008, 0.26, 0.01], dark)
    mesh.block(standing([s * 0.435, 0.4, -0.2]), [0.02, 0.018, 0.09], chrome)
  }
  mesh.block(standing([0, 0.25, 1.03]), [0.44, 0.07, 0.05], dark)
  mesh.block(standing([0, 0.2, 1.06]), [0.72, 0.035, 0.05], chrome)
  mesh.block(standing([0, 0.62, -0.96]), [0.78, 0.025, 0.14], palette.add(accent, 0.8))
  for (const s of [-1, 1]) mesh.block(standing([s * 0.28, 0.57, -0.96]), [0.03, 0.09, 0.08], dark)
  // The only draw that car takes from random; it decides whether a small plate is fixed to the
  // front.
  if (random() < 0.5) mesh.block(turned(standing([0, 0.3, 1.075]), 4), [0.2, 0.06, 0.01], stripe)
  return { lift: 0 }
}

/** A motorcycle built around one large headlamp. */
export function bike(mesh: Mesh, palette: Palette, paint: Paint, name: Pose) {
  const [main, second, accent] = PAINTS[paint]
  const body = palette.add(main, 0.95)
  const stripe = palette.add(paint === 'black' ? accent : second, 0.8)
  const dark = palette.add('#1a1b1e', 0.35)
  const leather = palette.add('#5a3826', 0.35)
  const steel = palette.add('#b9bfc5', 0.9, { metal: 0.95 })
  const lamp = palette.add('#fff0c8', 0.5, { glow: 3 })
  // The tilt turns around the line where the tyres meet the ground, so both wheels stay down at
  // either angle. New parts have to go through lean or at, or they would stay upright while the
  // rest tips over.
  const lean = turned(ORIGIN, 0, 0, name === 'run' ? 13 : 7)
  const at = (x: number, y: number, z: number) => moved(lean, x, y, z)
  // The axle height equals the radius, which sets the tyre on the ground.
  wheel(mesh, at(0, 0.33, 0.72), 0.33, 0.13, dark, steel, 9)
  wheel(mesh, at(0, 0.33, -0.66), 0.33, 0.17, dark, steel, 9)
  for (const s of [-1, 1]) {
    mesh.tube(
      lean,
      [
        [[s * 0.085, 0.33, 0.72], 0.026],
        [[s * 0.08, 0.92, 0.46], 0.024],
      ],
      steel,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.11, 0.33, -0.66], 0.022],
        [[s * 0.09, 0.42, -0.08], 0.028],
      ],
      steel,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.09, 0.38, -0.55], 0.028],
        [[s * 0.1, 0.74, -0.4], 0.028],
      ],
      stripe,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.04, 0.97, 0.42], 0.016],
        [[s * 0.27, 1.03, 0.36], 0.016],
        [[s * 0.38, 0.99, 0.26], 0.016],
      ],
      steel,
      8,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.33, 1.005, 0.3], 0.024],
        [[s * 0.42, 0.985, 0.22], 0.024],
      ],
      dark,
      8,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.1, 0.5, 0.22], 0.03],
        [[s * 0.15, 0.26, 0.12], 0.03],
        [[s * 0.16, 0.24, -0.4], 0.042],
        [[s * 0.17, 0.3, -0.86], 0.046],
      ],
      steel,
      10,
    )
    mesh.tube(
      lean,
      [
        [[s * 0.04, 0.8, 0.34], 0.022],
        [[s * 0.08, 0.3, 0.18], 0.022],
      ],
      dark,
      8,
    )
  }
  // Six fins, 0.045 apart and 0.022 thick, so gaps show between them; they narrow from 0.24 to
  // 0.20 and alternate dark and steel.
  for (let i = 0; i < 6; i++)
    mesh.block(at(0, 0.38 + i * 0.045, 0.08), [0.24 - i * 0.008, 0.022, 0.26], i % 2 ? steel : dark)
  mesh.tube(
    lean,
    [
      [[0, 0.36, -0.14], 0.13],
      [[0, 0.4, 0.06], 0.14],
    ],
    steel,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.8, -0.12], 0.08, 0.07],
      [[0, 0.84, 0.08], 0.145, 0.11],
      [[0, 0.87, 0.3], 0.115, 0.09],
    ],
    body,
    18,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.915, -0.02], 0.03, 0.035],
      [[0, 0.955, 0.26], 0.03, 0.026],
    ],
    stripe,
    8,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.76, -0.16], 0.12, 0.055],
      [[0, 0.76, -0.42], 0.125, 0.05],
      [[0, 0.82, -0.62], 0.1, 0.045],
    ],
    leather,
    14,
  )
  mesh.tube(
    lean,
    [
      [[0, 0.7, -0.42], 0.1, 0.04],
      [[0, 0.74, -0.8], 0.08, 0.035],
      [[0, 0.64, -0.98], 0.06, 0.02],
    ],
    body,
    12,
  )
  mesh.ball(at(0, 0.69, -0.97), [0.05, 0.03, 0.02], palette.add('#ff2a1c', 0.5, { glow: 2 }))
  mesh.tube(
    lean,
    Array.from({ length: 7 }, (_, i): Ring => {
      // Angles run from 0.5 to 2.3 radians, where 0 points forward and about 1.57 straight up. The
      // guard shares the front axle's centre, and its radius of 0.375 less 0.014 of thickness
      // clears the tyre's 0.337 by about 0.024.
      const a = 0.5 + i * 0.3
      return [[0, 0.33 + Math.sin(a) * 0.375, 0.72 + Math.cos(a) * 0.375], 0.08, 0.014]
    }),
    body,
    10,
  )
  mesh.ball(at(0, 0.9, 0.55), [0.115, 0.115, 0.1], steel)
  // Its front lies at z 0.665 against 0.65 for the steel bowl, so the glowing glass shows inside a
  // steel rim.
  mesh.ball(at(0, 0.9, 0.595), [0.095, 0.095, 0.07], lamp)
  return { lift: 0 }
}

/** A long ship of plates and pipes; at rest it hangs on a stand. */
export function ship(
  mesh: Mesh,
  palette: Palette,
  paint: Paint,
  name: Pose,
  random: Random,
  design: Random,
) {
  const [main, second, accent] = PAINTS[paint]
  const hull = palette.add(main, 0.3, { pattern: 'panels' })
  const plate = palette.add(second, 0.3, { pattern: 'panels' })
  const dark = palette.add('#34373d', 0.4)
  const mark = palette.add(accent, 0.35)
  const port = palette.add('#ffe2a0', 0.3, { glow: 2.2 })
  // design draws the flame colour and the small parts below, while random gives only the roll in
  // flight. As no draw from design depends on the pose, the same sequence of draws yields the same
  // ship in every pose, as long as these calls keep their order.
  const fire = palette.add(design.pick(['#6fc8ff', '#ffab5c', '#9f8bff']), 0.3, { glow: 4 })
  const high = 1
  const f =
    name === 'stand'
      ? standing([0, high, 0])
      : turned(standing([0, high, 0]), -7, 0, random.between(-16, 16))
  const box = (
    x: number,
    y: number,
    z: number,
    size: [number, number, number],
    surface: number,
    top: [number, number] = [1, 1],
  ) => mesh.block(moved(f, x, y, z), size, surface, { cut: 0.12, top })

  mesh.tube(
    f,
    [
      [[0, 0, 1.35], 0.03, 0.02],
      [[0, 0, 1.0], 0.13, 0.08],
      [[0, 0, 0.3], 0.2, 0.13],
      [[0, 0, -0.7], 0.25, 0.16],
    ],
    hull,
    8,
  )
  box(0, 0.1, -0.1, [0.26, 0.14, 1.1], plate, [0.6, 0.85])
  box(0, 0.22, -0.42, [0.16, 0.15, 0.34], hull, [0.7, 0.7])
  box(0, 0.33, -0.46, [0.26, 0.06, 0.14], plate, [0.9, 0.7])
  box(0, 0.335, -0.385, [0.2, 0.018, 0.01], port)
  mesh.tube(
    f,
    [
      [[0, 0.35, -0.5], 0.008],
      [[0, 0.62, -0.56], 0.003],
    ],
    dark,
    6,
  )
  box(0, -0.14, -0.2, [0.18, 0.12, 0.7], dark, [1.4, 1.1])
  for (const s of [-1, 1]) {
    // The quarter turn lays the outline flat, and s mirrors it, so each wing reaches from x 0.2 to
    // 0.76 on its side.
    const wing = turned(moved(f, s * 0.2, 0, -0.36), 90, 0, 0)
    mesh.plate(
      wing,
      [
        [0, 0.34],
        [s * 0.52, -0.1],
        [s * 0.56, -0.34],
        [0, -0.28],
      ],
      0.05,
      plate,
      0.15,
    )
    box(s * 0.5, 0, -0.12, [0.035, 0.04, 0.56], mark)
    box(s * 0.74, 0, -0.2, [0.07, 0.1, 0.52], hull, [0.7, 0.8])
    for (const y of [-0.07, 0.09]) {
      mesh.tube(
        f,
        [
          [[s * 0.15, y, -0.6], 0.075],
          [[s * 0.15, y, -0.98], 0.09],
        ],
        dark,
        16,
      )
      mesh.ball(moved(f, s * 0.15, y, -1.065), [0.07, 0.07, 0.03], fire)
    }
    // Each side takes fresh draws, so the clutter is not mirrored. narrow follows the tapering
    // hull: 0.2 from the tail up to z 0, then down to 0.2 - 0.7 * 0.09 = 0.137 at z 0.7.
    for (let i = 0; i < 16; i++) {
      const z = design.between(-0.62, 0.7)
      const narrow = 0.2 - Math.max(0, z) * 0.09
      const size = design.between(0.02, 0.07)
      box(
        s * narrow * design.between(0.55, 0.9),
        design.between(0.03, 0.1),
        z,
        [size, size * 0.7, size * 2],
        design.pick([plate, dark, hull, mark]),
      )
      if (i % 2)
        mesh.ball(
          moved(f, s * (narrow + 0.018), design.between(-0.03, 0.03), z),
          [0.009, 0.009, 0.014],
          port,
        )
    }
  }
  // The pole ends at 0.88, inside the belly block that spans 0.80 to 0.92, so it meets the ship
  // without a gap.
  if (name === 'stand') {
    mesh.tube(
      ORIGIN,
      [
        [[0, 0.03, -0.1], 0.016],
        [[0, high - 0.12, -0.1], 0.016],
      ],
      palette.add('#c8ccd0', 0.9, { metal: 0.9 }),
      10,
    )
    mesh.lathe(
      ORIGIN,
      [
        [0.02, 0.06],
        [0.3, 0.04],
        [0.32, 0],
      ],
      dark,
      36,
    )
  }
  return { lift: name === 'stand' ? 0 : 0.75 }
}
