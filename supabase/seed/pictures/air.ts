import type { Random } from '../random'

import type { Speck } from './lens'
import { scale } from './space'
import { linear } from './surfaces'

/** Far lights, which the lens turns into discs. */
export function lamps(
  random: Random,
  colors: string[],
  count: number,
  z: number,
  high: number,
): Speck[] {
  return Array.from({ length: count }, () => ({
    at: [random.between(-6, 6), random.between(0.1, high), z - random.between(0, 5)],
    color: scale(linear(random.pick(colors)), random.between(0.25, 1.1)),
    size: random.between(0.02, 0.05),
  }))
}

/** Dust, flakes or pollen in the air between the camera and the background. */
export function motes(random: Random, count: number, hex: string, size: number): Speck[] {
  return Array.from({ length: count }, () => ({
    at: [random.between(-2.4, 2.4), random.between(0, 2.7), random.between(-3, 2.2)],
    color: scale(linear(hex), random.between(0.3, 0.9)),
    size: size * random.between(0.6, 1.5),
  }))
}

export const rain = (random: Random, count: number): Speck[] =>
  motes(random, count, '#bcd2f0', 0.006)
