/**
 * Fills a 256 by 256 table with repeatable pseudo-random values at load; hills blends four wrapped
 * neighbours from it, and rough sums three scales of hills with weights that total 1.
 */
const SIDE = 256
const grains = new Float32Array(SIDE * SIDE)
let state = 12345
for (let i = 0; i < grains.length; i++) {
  state = (Math.imul(state, 1664525) + 1013904223) | 0
  grains[i] = (state >>> 8) / 16777216
}

/** Even chance from 0 to 1 for whole numbers. */
export const grain = (x: number, y: number): number => grains[((y & 255) << 8) | (x & 255)]!

/** Soft hills between 0 and 1. */
export function hills(x: number, y: number): number {
  const left = Math.floor(x)
  const top = Math.floor(y)
  let u = x - left
  let v = y - top
  // Flattens the slope at cell edges so neighbouring cells join without a crease; 0.25 becomes
  // 0.15625.
  u = u * u * (3 - 2 * u)
  v = v * v * (3 - 2 * v)
  const a = grain(left, top) * (1 - u) + grain(left + 1, top) * u
  const b = grain(left, top + 1) * (1 - u) + grain(left + 1, top + 1) * u
  return a * (1 - v) + b * v
}

/** Hills on hills. */
export const rough = (x: number, y: number): number =>
  hills(x, y) * 0.55 +
  hills(x * 2.3 + 17, y * 2.3 + 5) * 0.3 +
  hills(x * 5.1 + 3, y * 5.1 + 29) * 0.15
