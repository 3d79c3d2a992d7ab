/*
 * Turns a position on the ground or on an object into colour by computed noise, without image
 * files. Both painters write into the caller's rgb. The floor one replaces its content with a
 * blend of two colours, while the pattern one scales the colour already there, lit windows aside,
 * so the surface colour has to be in rgb first.
 */
import { grain, hills, rough } from './noise'
import type { Vector } from './space'
import type { Surface } from './surfaces'

export type FloorKind = 'plain' | 'wood' | 'concrete' | 'grass' | 'snow' | 'sand' | 'asphalt'

export interface Floor {
  kind: FloorKind
  color: Vector
  second: Vector
  /** How clearly it mirrors what stands on it. */
  mirror: number
  /** The picture's edge lies in the backdrop where a paper bends up; 0 for open ground. */
  bend?: number
}

/** Colours the ground at a point, and answers how glossy it is there. */
export function paintFloor(
  floor: Floor,
  x: number,
  z: number,
  rgb: [number, number, number],
  gloss: number,
): number {
  const { color, second, kind } = floor
  let t = 0
  let bright = 1
  if (kind === 'plain') t = 0
  else if (kind === 'wood') {
    const plank = Math.floor(z / 0.62)
    // x counts 1.1 against 22 for z, so the fibres stretch along the plank, and the shift by plank
    // keeps them from running on into the next board.
    const fibre = rough(x * 1.1 + plank * 31, z * 22)
    t = fibre * 0.8 + grain(plank, 7) * 0.35
    // 0 in the middle of a plank and 0.5 at its edges. Above 0.488 lies the dark joint, 2 * 0.012
    // * 0.62 or about 0.015 wide.
    const gap = Math.abs(z / 0.62 - plank - 0.5)
    bright = gap > 0.488 ? 0.35 : 0.92 + hills(x * 40, z * 160) * 0.16
  } else if (kind === 'grass') {
    t = rough(x * 3, z * 3)
    bright = 0.45 + rough(x * 38, z * 38) * 1.15
  } else if (kind === 'snow') {
    t = rough(x * 1.4, z * 1.4) * 0.7
    bright =
      0.86 +
      hills(x * 30, z * 30) * 0.16 +
      (grain(Math.floor(x * 220), Math.floor(z * 220)) > 0.992 ? 0.9 : 0)
  } else if (kind === 'sand') {
    t = rough(x * 1.8, z * 1.8)
    bright =
      0.8 +
      Math.sin(x * 7 + z * 21 + hills(x * 2, z * 2) * 7) * 0.07 +
      grain(Math.floor(x * 160), Math.floor(z * 160)) * 0.22
  } else {
    t = rough(x * 2.2, z * 2.2)
    bright =
      0.72 + rough(x * 14, z * 14) * 0.4 + grain(Math.floor(x * 130), Math.floor(z * 130)) * 0.14
    if (kind === 'concrete') {
      // Near zero where the noise crosses 0.5, which traces thin winding lines.
      const crack = Math.abs(rough(x * 1.7 + 9, z * 1.7) - 0.5)
      if (crack < 0.012) bright *= 0.45
    }
  }
  for (let k = 0; k < 3; k++) rgb[k] = (color[k]! + (second[k]! - color[k]!) * t) * bright
  return gloss
}

/** Gives a surface its grain, bricks or windows. */
export function paintPattern(
  surface: Surface,
  x: number,
  y: number,
  z: number,
  nx: number,
  ny: number,
  nz: number,
  rgb: [number, number, number],
) {
  // Takes the horizontal axis that runs along the wall: z on a wall that faces x, otherwise x.
  const across = Math.abs(nx) > Math.abs(nz) ? z : x
  let by = 1
  if (surface.pattern === 'windows') {
    const column = Math.floor(across * 3.2)
    const row = Math.floor(y * 2.6)
    const u = across * 3.2 - column
    const v = y * 2.6 - row
    // The limit on ny keeps panes off roofs and other flat tops. At across 1.1 and y 1 the cell is
    // column 3, row 2, with u 0.52 and v 0.6, which lies in the pane.
    const isPane = Math.abs(ny) < 0.5 && u > 0.2 && u < 0.8 && v > 0.25 && v < 0.75
    if (isPane && grain(column * 3 + 5, row * 7 + Math.round(nx * 3 + 9)) > 0.52) {
      const warm = grain(column + 11, row + 3)
      rgb[0] = 1.5
      rgb[1] = 0.8 + warm * 0.6
      rgb[2] = 0.3 + warm * 1.1
      by = 1.5
    } else by = isPane ? 0.6 : 1
  } else if (surface.pattern === 'panels') by = 0.9 + hills(x * 5 + y * 3, y * 5 - z * 4) * 0.18
  else if (surface.pattern === 'stone') by = 0.55 + rough((across + nx) * 6, y * 6) * 0.85
  else if (surface.pattern === 'bark') by = 0.5 + rough(across * 16, y * 3) * 0.9
  else if (surface.pattern === 'wood') by = 0.75 + rough(across * 3, y * 26) * 0.45
  for (let k = 0; k < 3; k++) rgb[k] = rgb[k]! * by
}
