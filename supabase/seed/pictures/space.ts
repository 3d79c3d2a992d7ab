/**
 * Small vector and frame arithmetic on plain arrays, each function returning a new value and
 * leaving its inputs alone. A frame's first three columns are its x, y and z axes seen from
 * outside, and the fourth is its position. Points go through place, which adds that position, and
 * directions through direct, which does not. Nested frames are joined by within, on which moving
 * and turning are built.
 */
export type Vector = readonly [number, number, number]

/** Three rows of four: turns and stretches, then moves. */
export type Frame = readonly number[]

export const add = (a: Vector, b: Vector): Vector => [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
export const subtract = (a: Vector, b: Vector): Vector => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
export const scale = (a: Vector, by: number): Vector => [a[0] * by, a[1] * by, a[2] * by]
export const dot = (a: Vector, b: Vector): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
/**
 * Right-handed: x crossed with y gives z, which hanging relies on for the order of its axes.
 */
export const cross = (a: Vector, b: Vector): Vector => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]
export const lengthOf = (a: Vector): number => Math.hypot(a[0], a[1], a[2])
/**
 * A zero vector stays zero, as the fallback divisor of 1 avoids NaN.
 */
export const unit = (a: Vector): Vector => scale(a, 1 / (lengthOf(a) || 1))
/**
 * t is not clamped, so values outside 0 to 1 run past the ends.
 */
export const mix = (a: Vector, b: Vector, t: number): Vector => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
  a[2] + (b[2] - a[2]) * t,
]

export const ORIGIN: Frame = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0]

/**
 * Takes the axes as columns but stores rows, hence the interleaving.
 */
export function frameOf(x: Vector, y: Vector, z: Vector, at: Vector): Frame {
  return [x[0], y[0], z[0], at[0], x[1], y[1], z[1], at[1], x[2], y[2], z[2], at[2]]
}

/** Where a point of a frame lies outside of it. */
export function place(f: Frame, [x, y, z]: Vector): Vector {
  return [
    f[0]! * x + f[1]! * y + f[2]! * z + f[3]!,
    f[4]! * x + f[5]! * y + f[6]! * z + f[7]!,
    f[8]! * x + f[9]! * y + f[10]! * z + f[11]!,
  ]
}

export function direct(f: Frame, [x, y, z]: Vector): Vector {
  return [
    f[0]! * x + f[1]! * y + f[2]! * z,
    f[4]! * x + f[5]! * y + f[6]! * z,
    f[8]! * x + f[9]! * y + f[10]! * z,
  ]
}

/** A frame inside another one: first the inner, then the outer. */
export function within(outer: Frame, inner: Frame): Frame {
  // Column 3 is the inner position and needs the outer move as well; the three axes must only be
  // turned.
  const column = (i: number): Vector => [inner[i]!, inner[4 + i]!, inner[8 + i]!]
  return frameOf(
    direct(outer, column(0)),
    direct(outer, column(1)),
    direct(outer, column(2)),
    place(outer, column(3)),
  )
}

/**
 * The step is measured along the frame's own axes, so on a tilted frame y is not straight up.
 */
export const moved = (f: Frame, x: number, y: number, z: number): Frame =>
  within(f, [1, 0, 0, x, 0, 1, 0, y, 0, 0, 1, z])

const RADIANS = Math.PI / 180

/** Turned by degrees around its own axes: first x, then y, then z. */
export function turned(f: Frame, x: number, y = 0, z = 0): Frame {
  const [sx, cx] = [Math.sin(x * RADIANS), Math.cos(x * RADIANS)]
  const [sy, cy] = [Math.sin(y * RADIANS), Math.cos(y * RADIANS)]
  const [sz, cz] = [Math.sin(z * RADIANS), Math.cos(z * RADIANS)]
  const aboutX: Frame = [1, 0, 0, 0, 0, cx, -sx, 0, 0, sx, cx, 0]
  const aboutY: Frame = [cy, 0, sy, 0, 0, 1, 0, 0, -sy, 0, cy, 0]
  const aboutZ: Frame = [cz, -sz, 0, 0, sz, cz, 0, 0, 0, 0, 1, 0]
  // The innermost turn acts first. Swapping them would change any pose that combines angles.
  return within(f, within(aboutZ, within(aboutY, aboutX)))
}

/** At a point, hanging down along a direction, as limbs and blades do. */
export function hanging(at: Vector, along: Vector): Frame {
  // The thing hangs, so its y axis points against the direction. A zero direction would leave all
  // three axes zero and flatten whatever is built on the frame.
  const y = scale(unit(along), -1)
  // The helper axis must not run parallel to y, or the cross product vanishes; near the x axis it
  // switches to z. Hanging straight down, y is [0, 1, 0], z becomes [0, 0, 1] and x [1, 0, 0], the
  // same turn as standing.
  const side: Vector = Math.abs(y[0]) < 0.93 ? [1, 0, 0] : [0, 0, y[0] > 0 ? 1 : -1]
  const z = unit(cross(side, y))
  return frameOf(cross(y, z), y, z, at)
}

export const standing = (at: Vector): Frame => frameOf([1, 0, 0], [0, 1, 0], [0, 0, 1], at)
