/** Halves go up, and a negative zero becomes zero, so that stored numbers compare equal. */
const roundTo = (value: number, scale: number) => Math.round(value * scale) / scale + 0

export const r2 = (value: number) => roundTo(value, 100)
export const r3 = (value: number) => roundTo(value, 1000)
export const r4 = (value: number) => roundTo(value, 10000)

/** The nearest multiple of a step, halves going up. */
export const snapTo = (value: number, step: number) => r4(Math.round(value / step) * step)

/** The upper bound wins when the bounds cross. */
export const clamp = (value: number, low: number, high: number) =>
  Math.min(high, Math.max(low, value))

export const isNum = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)

/** Whether a value is a whole number of half cells. */
export const isHalf = (value: unknown): value is number =>
  isNum(value) && Math.abs(value * 2 - Math.round(value * 2)) < 1e-9

/** Whether two ranges overlap. Ranges that only touch don't. */
export const overlap = (p0: number, p1: number, q0: number, q1: number) =>
  p0 < q1 - 1e-6 && q0 < p1 - 1e-6

/** Rounds an angle in degrees to the nearest multiple of a step, from 0 to below 360. */
export const snapTurn = (degrees: number, step: number) =>
  (((Math.round((degrees % 360) / step) * step) % 360) + 360) % 360

export const radians = (degrees: number) => (degrees * Math.PI) / 180
