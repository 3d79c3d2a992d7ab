/** A face of a part on which other parts may stand, in the part's own frame. */
export interface PartTop {
  x0: number
  x1: number
  z0: number
  z1: number
  /** Height above the part's bottom. */
  y: number
  /** Set on thin plates with open space beneath: the plate's thickness. */
  under?: number
}

interface Size {
  w: number
  d: number
  h: number
}

type TopsRule = (size: Size) => PartTop[]

const PLATE = 0.02

const centred = (halfWidth: number, halfDepth: number, y: number): PartTop => ({
  x0: -halfWidth,
  x1: halfWidth,
  z0: -halfDepth,
  z1: halfDepth,
  y,
})

/** One face over the whole part, `inset` from its edges. */
const whole =
  (inset = 0, height?: number): TopsRule =>
  ({ w, d, h }) => [centred(w / 2 - inset, d / 2 - inset, height ?? h)]

const plate: TopsRule = (size) => whole()(size).map((top) => ({ ...top, under: PLATE }))

/** Equal steps, the lowest at the front. */
const stairs =
  (steps: number): TopsRule =>
  ({ w, d, h }) =>
    Array.from({ length: steps }, (_, k) => ({
      x0: -w / 2,
      x1: w / 2,
      z0: d / 2 - ((k + 1) * d) / steps,
      z1: d / 2 - (k * d) / steps,
      y: (h * (k + 1)) / steps,
    }))

/** The square that fits on a round deck, `rim` from its edge. */
const deck =
  (rim: number): TopsRule =>
  ({ w, h }) => [centred(0.4 * w - rim, 0.4 * w - rim, h)]

const HOSTS: Readonly<Record<string, TopsRule>> = {
  step2: stairs(2),
  step3: stairs(3),
  step4: stairs(4),
  step5: stairs(5),
  block: whole(),
  cube10: whole(),
  cube15: whole(),
  plate: whole(),
  mirror: whole(),
  figcase: whole(),
  carcase: whole(),
  ubridge_s: plate,
  ubridge_l: plate,
  minitable: plate,
  grassbase: whole(0.006),
  roadbase: whole(0.006),
  longbase: whole(0.016),
  baseplate: whole(0.004),
  columnstand: whole(0.01),
  slotcase: whole(0.005),
  thickriser: whole(0.03, 0.0127),
  hangarrack: whole(0.01, 0.01),
  turntable: deck(0.012),
  spinlight: deck(0.01),
  roundtier: ({ w, h }) =>
    [1, 2, 3].map((k) => {
      const half = (w / 2 - 0.025 * (k - 1)) * 0.8
      return centred(half, half, (h * k) / 3)
    }),
  hexbase: ({ w, d, h }) => [centred(w / 2, d / 4, h)],
  arcstep: ({ w, d, h }) =>
    [0, 1, 2].map((k) => {
      const half = (w / 2) * (1 - k / 3)
      return { x0: -half, x1: half, z0: -d / 2, z1: -d / 2 + half, y: (h * (k + 1)) / 3 }
    }),
  cornerstep: ({ w, d, h }) =>
    [0, 1, 2].map((k) => {
      const part = 1 - k / 3
      return {
        x0: -w / 2,
        x1: -w / 2 + part * w,
        z0: -d / 2,
        z1: -d / 2 + part * d,
        y: (h * (k + 1)) / 3,
      }
    }),
  floatacrylic: ({ w, d, h }) => [
    { ...centred(w / 2, d / 2, h), under: PLATE },
    { ...centred(w / 2 - 0.004, d / 2, h / 2 + 0.002), under: PLATE },
  ],
  riserset: () =>
    [0, 1, 2, 3].map((k) => ({
      x0: -0.135 + 0.07 * k,
      x1: -0.075 + 0.07 * k,
      z0: -0.03,
      z1: 0.03,
      y: 0.02 * (k + 1),
    })),
  woodsteps: ({ d }) =>
    [0.305, 0.284, 0.264, 0.244].map((width, k) => ({
      x0: -width / 2,
      x1: width / 2,
      z0: d / 2 - 0.05 * (k + 1),
      z1: d / 2 - 0.05 * k,
      y: 0.02 * (k + 1),
    })),
  scrollriser: ({ w, h }) => [centred(w / 2, 0.04, h)],
  nestbridge: () => [
    { x0: -0.12, x1: 0.12, z0: -0.06, z1: 0, y: 0.09, under: PLATE },
    { x0: -0.09, x1: 0.09, z0: -0.03, z1: 0.03, y: 0.07, under: PLATE },
    { x0: -0.06, x1: 0.06, z0: 0, z1: 0.06, y: 0.05, under: PLATE },
  ],
  cylset: () =>
    [
      [-0.07, 0.04],
      [0, 0.07],
      [0.07, 0.1],
    ].map(([centre = 0, y = 0]) => ({
      x0: centre - 0.024,
      x1: centre + 0.024,
      z0: -0.024,
      z1: 0.024,
      y,
    })),
  railseg: () => [centred(0.12, 0.05, 0.02)],
  chairstand: () => [centred(0.036, 0.035, 0.034)],
  glowbase: () => [centred(0.03, 0.03, 0.04)],
  levitate: ({ h }) => [centred(0.015, 0.015, h)],
}

/** The faces that a part type carries others on; undefined for parts that carry nothing. */
export const topsOf = (type: string, size: Size): PartTop[] | undefined => HOSTS[type]?.(size)
