import type { Paint } from './scene'
import type { Vector } from './space'

/** How a surface looks in light. Colours are linear, from 0 to 1. */
export interface Surface {
  color: Vector
  /** Width and strength of its highlights: 0 is chalk, 1 is lacquer. */
  gloss: number
  metal: number
  /** Shines by itself. */
  glow: number
  /** Light passes into it, as into skin and soft vinyl. */
  soft: number
  pattern?: 'windows' | 'wood' | 'bark' | 'stone' | 'panels' | 'print'
}

export const linear = (hex: string): Vector => {
  const part = (at: number) => (parseInt(hex.slice(at, at + 2), 16) / 255) ** 2.2
  return [part(1), part(3), part(5)]
}

/** The main colour of a paint, a second one that goes with it, and an accent. */
export const PAINTS: Record<Paint, [string, string, string]> = {
  crimson: ['#b5202b', '#e8e2d8', '#e8b23a'],
  navy: ['#26406e', '#8fa4bd', '#e0a53c'],
  ivory: ['#e6dfcf', '#5d6673', '#c8402f'],
  olive: ['#66703f', '#3c4030', '#d98a32'],
  violet: ['#6a4aa3', '#2f2b44', '#7fd6d0'],
  gold: ['#d09a35', '#f0e6cf', '#7c2f2a'],
  mint: ['#6fbd9c', '#f0ebdc', '#e8795a'],
  black: ['#26272c', '#6d7078', '#c23434'],
  sky: ['#5fa9dc', '#f2f0ea', '#f0b840'],
  rose: ['#dc7f98', '#fbf0ee', '#6d8fc4'],
  copper: ['#a35f35', '#d9c6a0', '#3d6b70'],
  grey: ['#848c95', '#c9cdd0', '#d4622f'],
}

/** Collects the surfaces of a scene and gives each a number. */
export class Palette {
  readonly surfaces: Surface[] = []

  add(
    hex: string,
    gloss = 0.3,
    { metal = 0, glow = 0, soft = 0, pattern }: Partial<Omit<Surface, 'color' | 'gloss'>> = {},
  ): number {
    // All of one shape, which makes reading them for each pixel fast.
    this.surfaces.push({ color: linear(hex), gloss, metal, glow, soft, pattern })
    return this.surfaces.length - 1
  }
}
