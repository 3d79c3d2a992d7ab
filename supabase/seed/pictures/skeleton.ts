/*
 * Turns a body's lengths and the name of a pose into a set of frames on which a figure can be
 * built. A table holds hand-set bone directions for each pose; one entry is picked, shaken a
 * little, and followed outwards from the pelvis to the chest, head, arms and legs. Arms and the
 * held thing take their directions from the chest, legs from the pelvis, so leaning or twisting
 * the trunk carries the arms along and leaves the feet alone. Each bone's frame hangs along its
 * own negative y, which is how the next joint is found.
 */
import type { Random } from '../random'

import type { Pose } from './scene'
import { direct, hanging, moved, place, standing, turned } from './space'
import type { Frame, Vector } from './space'

/** Lengths of a body in its own height's units. */
export interface Build {
  thigh: number
  shin: number
  hips: number
  /**
   * Distance from the pelvis to the chest frame, where the arms are attached; the neck's length is
   * added above that same point.
   */
  torso: number
  shoulders: number
  upperArm: number
  foreArm: number
  neck: number
}

/** Directions of the bones: forward is +z, and the figure's left is +x. */
interface Stance {
  /**
   * Degrees, positive tipping the trunk forward, towards +z.
   */
  lean?: number
  /**
   * Degrees about the upright axis, positive turning the chest towards the figure's left.
   */
  twist?: number
  /** Nod, turn and tilt. */
  head?: Vector
  /**
   * The upper bone first, then the lower. Both directions are given in the chest's frame, so the
   * second is not relative to the first. They need not have length 1, because they are normalised
   * when the bone is hung.
   */
  leftArm: [Vector, Vector]
  rightArm: [Vector, Vector]
  /**
   * As with the arms, upper then lower, but in the pelvis's frame, which neither lean nor twist
   * touches. The y of the second vector also decides whether the foot is set flat.
   */
  leftLeg: [Vector, Vector]
  rightLeg: [Vector, Vector]
  /** Where a held thing points. */
  weapon: Vector
  /** How high above the ground. */
  lift?: number
}

/**
 * Each pose needs at least one stance to pick from; those with two vary more between pictures.
 * Negative x belongs to the figure's right, so the two sides are written out separately, not
 * mirrored. A stance that leaves out lean, twist or lift gets 0, and one without a head entry
 * would look straight ahead. When adding one, keep the y of a planted leg's lower bone at -0.7 or
 * beyond, or its foot will be treated as hanging free.
 */
const STANCES: Record<Pose, Stance[]> = {
  stand: [
    {
      twist: 8,
      head: [2, -14, 4],
      leftArm: [
        [0.42, -1, 0.05],
        [0.12, -1, 0.3],
      ],
      rightArm: [
        [-0.45, -1, -0.12],
        [-0.05, -1, 0.42],
      ],
      leftLeg: [
        [0.16, -1, 0.1],
        [0.08, -1, -0.08],
      ],
      rightLeg: [
        [-0.2, -1, -0.02],
        [-0.1, -1, -0.12],
      ],
      weapon: [-0.12, -1, 0.32],
    },
    {
      twist: -10,
      head: [-4, 18, -3],
      leftArm: [
        [0.55, -0.9, -0.1],
        [-0.75, -0.35, 0.45],
      ],
      rightArm: [
        [-0.4, -1, 0.02],
        [-0.15, -1, 0.22],
      ],
      leftLeg: [
        [0.2, -1, 0],
        [0.1, -1, -0.05],
      ],
      rightLeg: [
        [-0.22, -1, 0.16],
        [-0.12, -1, -0.12],
      ],
      weapon: [-0.25, -1, 0.1],
    },
  ],
  aim: [
    {
      lean: 6,
      twist: -22,
      head: [4, 16, 0],
      leftArm: [
        [0.25, -0.55, 0.8],
        [-0.55, 0.12, 1],
      ],
      rightArm: [
        [-0.55, -0.6, 0.3],
        [0.18, 0.25, 1],
      ],
      leftLeg: [
        [0.25, -1, 0.42],
        [0.12, -1, -0.2],
      ],
      rightLeg: [
        [-0.35, -1, -0.22],
        [-0.2, -1, -0.4],
      ],
      weapon: [0.08, 0.02, 1],
    },
    {
      lean: 2,
      twist: 18,
      head: [0, -30, 0],
      leftArm: [
        [0.45, -0.85, 0.1],
        [0.2, -0.9, 0.45],
      ],
      rightArm: [
        [-0.85, -0.1, 0.55],
        [-0.75, 0.02, 0.7],
      ],
      leftLeg: [
        [0.24, -1, 0.08],
        [0.12, -1, -0.06],
      ],
      rightLeg: [
        [-0.3, -1, 0.3],
        [-0.22, -1, -0.05],
      ],
      weapon: [-0.75, 0.02, 0.7],
    },
  ],
  slash: [
    {
      lean: 16,
      twist: 26,
      head: [0, -20, 0],
      leftArm: [
        [0.8, -0.5, -0.35],
        [0.7, -0.3, -0.6],
      ],
      rightArm: [
        [-0.3, 0.35, 0.9],
        [0.15, 0.75, 0.6],
      ],
      leftLeg: [
        [0.3, -0.8, 0.75],
        [0.1, -1, -0.12],
      ],
      rightLeg: [
        [-0.35, -0.9, -0.5],
        [-0.25, -0.75, -0.8],
      ],
      weapon: [0.55, 0.95, 0.25],
    },
    {
      lean: 12,
      twist: -30,
      head: [0, 24, 0],
      leftArm: [
        [0.6, -0.6, 0.4],
        [0.2, 0.05, 0.9],
      ],
      rightArm: [
        [-0.95, -0.15, 0.2],
        [-0.9, -0.25, 0.5],
      ],
      leftLeg: [
        [0.42, -0.9, 0.45],
        [0.3, -1, -0.18],
      ],
      rightLeg: [
        [-0.5, -0.85, -0.1],
        [-0.5, -0.9, -0.35],
      ],
      weapon: [-0.95, -0.35, 0.55],
    },
  ],
  leap: [
    {
      lean: 18,
      twist: 14,
      head: [-14, -10, 0],
      leftArm: [
        [0.85, 0.25, -0.3],
        [0.75, 0.55, -0.2],
      ],
      rightArm: [
        [-0.75, 0.05, 0.5],
        [-0.35, 0.5, 0.8],
      ],
      leftLeg: [
        [0.22, -0.45, 0.9],
        [0.12, -0.95, -0.45],
      ],
      rightLeg: [
        [-0.2, -0.9, -0.45],
        [-0.15, -0.5, -0.9],
      ],
      weapon: [-0.1, 0.85, 0.65],
      lift: 0.3,
    },
    {
      lean: -8,
      head: [8, 12, 6],
      leftArm: [
        [0.9, 0.35, 0.1],
        [0.7, 0.75, 0.1],
      ],
      rightArm: [
        [-0.9, 0.2, 0.15],
        [-0.85, 0.5, 0.2],
      ],
      leftLeg: [
        [0.3, -0.75, 0.6],
        [0.2, -0.6, -0.75],
      ],
      rightLeg: [
        [-0.22, -1, 0.08],
        [-0.15, -0.9, -0.3],
      ],
      weapon: [-0.65, 0.8, 0.4],
      lift: 0.26,
    },
  ],
  kneel: [
    {
      lean: 8,
      twist: -8,
      head: [12, 10, 0],
      leftArm: [
        [0.35, -0.8, 0.5],
        [-0.1, -0.6, 0.85],
      ],
      rightArm: [
        [-0.5, -0.85, 0.2],
        [-0.1, -0.5, 0.7],
      ],
      leftLeg: [
        [0.2, -0.12, 1],
        [0.04, -1, 0.04],
      ],
      rightLeg: [
        [-0.2, -1, 0.08],
        [-0.1, -0.14, -1],
      ],
      weapon: [0.08, -1, 0.12],
    },
  ],
  sit: [
    {
      lean: 4,
      head: [10, -14, 5],
      leftArm: [
        [0.4, -1, 0.2],
        [-0.3, -0.55, 0.8],
      ],
      rightArm: [
        [-0.55, -1, -0.3],
        [-0.15, -1, -0.02],
      ],
      leftLeg: [
        [0.2, -0.1, 1],
        [0.1, -0.8, 0.5],
      ],
      rightLeg: [
        [-0.18, 0.02, 1],
        [0.02, -1, 0.12],
      ],
      weapon: [0.3, 0.2, 1],
    },
  ],
  run: [
    {
      lean: 18,
      twist: -12,
      head: [-12, 10, 0],
      leftArm: [
        [0.28, -0.75, -0.75],
        [0.12, -0.55, 0.65],
      ],
      rightArm: [
        [-0.28, -0.75, 0.75],
        [-0.1, 0.45, 0.9],
      ],
      leftLeg: [
        [0.1, -0.5, 0.95],
        [0.04, -1, -0.35],
      ],
      rightLeg: [
        [-0.1, -0.9, -0.5],
        [-0.08, -0.35, -0.95],
      ],
      weapon: [-0.05, 0.55, 0.85],
      lift: 0.015,
    },
  ],
  guard: [
    {
      lean: 8,
      twist: 20,
      head: [4, -20, 0],
      leftArm: [
        [0.5, -0.7, 0.55],
        [-0.35, 0.25, 0.85],
      ],
      rightArm: [
        [-0.7, -0.65, -0.2],
        [-0.45, 0.35, 0.55],
      ],
      leftLeg: [
        [0.36, -0.9, 0.4],
        [0.2, -1, -0.16],
      ],
      rightLeg: [
        [-0.42, -0.95, -0.12],
        [-0.3, -1, -0.34],
      ],
      weapon: [0.35, 0.85, 0.45],
    },
  ],
  wave: [
    {
      twist: 4,
      head: [-2, -8, 12],
      leftArm: [
        [0.75, 0.1, 0.2],
        [0.32, 1, 0.16],
      ],
      rightArm: [
        [-0.5, -0.9, -0.05],
        [0.55, -0.5, 0.6],
      ],
      leftLeg: [
        [0.1, -1, 0.02],
        [0.06, -1, -0.04],
      ],
      rightLeg: [
        [-0.2, -1, 0.14],
        [0.02, -1, -0.16],
      ],
      weapon: [-0.1, -0.7, 0.7],
    },
  ],
}

export interface Limb {
  /** 1 for the figure's left, which is at +x. */
  side: 1 | -1
  /**
   * Starts at the shoulder or hip, with the bone running along its negative y.
   */
  upper: Frame
  /**
   * Starts at the elbow or knee, again running along negative y.
   */
  lower: Frame
  /**
   * Sits at the wrist or ankle. A hand keeps the forearm's turn, while a foot may be levelled with
   * the ground.
   */
  end: Frame
}

export interface Skeleton {
  /**
   * Upright whatever the stance, at the height of thigh and shin together.
   */
  pelvis: Frame
  chest: Frame
  head: Frame
  /** The left one first. */
  arms: [Limb, Limb]
  /**
   * The left one first, as with the arms.
   */
  legs: [Limb, Limb]
  /** In the right hand, hanging towards where the weapon points. */
  grip: Frame
  pose: Pose
  /**
   * Passed on from the stance and not worked into any frame here, so whoever places the figure has
   * to apply it.
   */
  lift: number
}

/** A body in a pose, a little different each time. */
export function pose(build: Build, name: Pose, random: Random): Skeleton {
  // Picked once, so that both sides, the head and the weapon come from the same stance.
  const stance = random.pick(STANCES[name])
  // Shifts each part of a direction by up to the given amount. The change in length does no harm,
  // since only the direction is used later.
  const loose = (v: Vector, by = 0.09): Vector => [
    v[0] + random.between(-by, by),
    v[1] + random.between(-by, by),
    v[2] + random.between(-by, by),
  ]
  // Straight legs hanging from here just reach y = 0. Bent or spread ones end higher, because this
  // height does not depend on the stance.
  const pelvis = standing([0, build.thigh + build.shin, 0])
  // Shares the pelvis's position but is a frame of its own, so the legs below keep their upright
  // base.
  const spine = turned(pelvis, stance.lean ?? 0, stance.twist ?? 0)
  // Moves along the leaned spine, not straight up: a torso of 0.3 leaning 18 degrees puts the
  // chest about 0.29 up and 0.09 forward.
  const chest = moved(spine, 0, build.torso, 0)
  const [nod, turn, tilt] = stance.head ?? [0, 0, 0]
  // Seven tenths of the lean are taken back so that the face does not drop with the trunk. In the
  // run, a nod of -12 and a lean of 18 give -12 - 12.6 = -24.6 degrees against the chest. The turn
  // varies by up to 6 degrees either way.
  const head = turned(
    moved(chest, 0, build.neck, 0),
    nod - (stance.lean ?? 0) * 0.7,
    turn + random.between(-6, 6),
    tilt,
  )
  // Builds a two-bone chain. The side's sign moves the root left or right, and each bone's end,
  // found along its negative y, is the start of the next.
  const limb = (from: Frame, side: number, [first, second]: [Vector, Vector], lengths: Vector) => {
    const [width, long, short] = lengths
    const root = place(from, [side * width, 0, 0])
    // The direction is first carried out of the parent's frame, because hanging expects it in the
    // figure's outer space.
    const upper = hanging(root, direct(from, loose(first)))
    const joint = place(upper, [0, -long, 0])
    // Less shake than the upper bone gets, and measured from the parent again, so a shifted upper
    // arm moves the elbow but does not swing the forearm.
    const lower = hanging(joint, direct(from, loose(second, 0.05)))
    return { upper, lower, tip: place(lower, [0, -short, 0]) }
  }
  const arm = (side: 1 | -1, bones: [Vector, Vector]): Limb => {
    const lengths: Vector = [build.shoulders, build.upperArm, build.foreArm]
    const { upper, lower, tip } = limb(chest, side, bones, lengths)
    // The hand takes over the forearm's turn, and only its position moves on to the wrist.
    return { side, upper, lower, end: withPlace(lower, tip) }
  }
  const leg = (side: 1 | -1, bones: [Vector, Vector]): Limb => {
    const lengths: Vector = [build.hips, build.thigh, build.shin]
    const { upper, lower, tip } = limb(pelvis, side, bones, lengths)
    // Tested on the table's value before the shake, so a stance gives the same answer each time.
    // The kneeling right shin has a y of -0.14 and is free; in the run the lift of 0.015 is too
    // small to count, so the left foot, at -1, is flat and the right, at -0.35, is free. A leap
    // frees both through its lift.
    const isFree = Math.abs(bones[1][1]) < 0.7 || (stance.lift ?? 0) > 0.1
    // Ignores the shin's slant and stands level, the toes turned 14 degrees outwards on either
    // side.
    const flat = turned(standing(tip), 0, side * 14)
    // A free foot follows the shin instead, with its toes dropped by 18 degrees.
    return { side, upper, lower, end: isFree ? turned(withPlace(lower, tip), 18) : flat }
  }
  // Made ahead of the returned object because the grip is measured from this hand.
  const rightArm = arm(-1, stance.rightArm)
  // A little past the wrist, along the forearm. Only the grip's position comes from the hand; its
  // direction is the stance's weapon vector in the chest's frame, so it follows the trunk and not
  // the bend of the arm.
  const palm = place(rightArm.end, [0, -0.04, 0])
  return {
    pelvis,
    chest,
    head,
    arms: [arm(1, stance.leftArm), rightArm],
    legs: [leg(1, stance.leftLeg), leg(-1, stance.rightLeg)],
    grip: hanging(palm, direct(chest, loose(stance.weapon, 0.05))),
    pose: name,
    lift: stance.lift ?? 0,
  }
}

/**
 * Keeps the nine numbers that turn the frame and replaces the fourth of each row, its position.
 * Being a const, it exists only once the module has loaded, so pose must not be called before
 * then.
 */
const withPlace = (f: Frame, [x, y, z]: Vector): Frame => [
  f[0]!,
  f[1]!,
  f[2]!,
  x,
  f[4]!,
  f[5]!,
  f[6]!,
  y,
  f[8]!,
  f[9]!,
  f[10]!,
  z,
]
