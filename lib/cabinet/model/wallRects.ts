/*
 * Splits a wall into rectangles that leave out its openings. Walls with a level top are swept once
 * from left to right; those with a varying top are cut into narrow pieces, each with its own
 * height. Both ways drop whatever is smaller than PATCH_MIN.
 */
import { wallTopAt, wallTopOver } from '@/lib/cabinet/model/ceilings'
import {
  enterRoom,
  frameOf,
  isWallId,
  PATCH_OPENINGS,
  wallSpan,
} from '@/lib/cabinet/model/currentRoom'
import type { CabinetLayout, PatchFields } from '@/lib/cabinet/model/layout'
import { r2, r4 } from '@/lib/cabinet/model/numbers'
import { PATCH_MIN } from '@/lib/cabinet/model/patches'
import type { PatchOpening } from '@/lib/cabinet/model/roomRules'

export type WallRect = Pick<PatchFields, 'x' | 'y' | 'w' | 'h'>

/**
 * `x` is the middle of the rectangle but `y` its lower edge: from -1.2 to -0.6 and 0 to 2.4 gives
 * x -0.9, y 0, w 0.6, h 2.4.
 */
const rect = (x0: number, x1: number, y0: number, y1: number): WallRect => ({
  x: r4((x0 + x1) / 2),
  y: r4(y0),
  w: r4(x1 - x0),
  h: r4(y1 - y0),
})

const isPatchSized = ({ w, h }: { w: number; h: number }) =>
  w >= PATCH_MIN - 1e-6 && h >= PATCH_MIN - 1e-6

/** Slopes are cut into pieces no wider than this. */
const SLOPE_PIECE = 0.25

/**
 * Returns only the left edges, since the next stretch supplies `b`. A slope from 0 to 0.6 needs
 * ceil(2.4) = 3 pieces, cut at 0, 0.2 and 0.4.
 */
function slopeCuts(wall: string, a: number, b: number): number[] {
  if (Math.abs(wallTopAt(wall, a) - wallTopAt(wall, b)) <= 1e-6) return [a]
  const pieces = Math.max(1, Math.ceil((b - a) / SLOPE_PIECE - 1e-9))
  return Array.from({ length: pieces }, (_, i) => (i === 0 ? a : r2(a + ((b - a) * i) / pieces)))
}

/** Rectangles that cover a wall up to its sloped top, around its openings. */
export function roofWallRects<T extends { w: number; h: number }>(
  wall: string,
  xa: number,
  xb: number,
  openings: readonly PatchOpening[],
  make: (x0: number, x1: number, y0: number, y1: number) => T,
): T[] {
  const profile = frameOf(wall).top ?? []
  const inner = [...openings.flatMap(({ x0, x1 }) => [x0, x1]), ...profile.map(([x]) => x)]
  const breaks = [r2(xa), r2(xb), ...inner.filter((x) => x > xa && x < xb).map(r2)]
  // An opening's edge may coincide with a point of the profile, so duplicates go first; the cuts
  // below rely on ascending order.
  const ends = [...new Set(breaks)].sort((a, b) => a - b)
  const cuts = ends.flatMap((a, i) => {
    const b = ends[i + 1]
    return b === undefined ? [a] : slopeCuts(wall, a, b)
  })
  return cuts
    .flatMap((a, i) => {
      const b = cuts[i + 1]
      if (b === undefined || b - a < 1e-6) return []
      // Rounds down to hundredths, so 2.437 becomes 2.43 and the piece stays below that height;
      // the lintel is rounded up for the same reason.
      const top = Math.floor(wallTopOver(wall, a, b) * 100 + 1e-6) / 100
      // Breaks needn't equal the raw edges of an opening, hence the slack of 0.006.
      const opening = openings.find(({ x0, x1 }) => a >= x0 - 0.006 && b <= x1 + 0.006)
      if (!opening) return [make(a, b, 0, top)]
      const lintel = Math.ceil(opening.y1 * 100 - 1e-6) / 100
      return [make(a, b, 0, opening.y0), make(a, b, lintel, top)]
    })
    .filter(isPatchSized)
}

/** The rectangles that cover a whole wall around its windows and doors. */
export function wholeWallRects(wall: unknown, layout: CabinetLayout | null = null): WallRect[] {
  // Must come first, because the wall lookups below depend on the current room.
  if (layout) enterRoom(layout)
  if (!isWallId(wall)) return []
  const { halfW, height } = wallSpan(wall)
  // Sorts a copy, as the openings are shared; the sweep below needs them from left to right.
  const openings = [...(PATCH_OPENINGS[wall] ?? [])].sort((a, b) => a.x0 - b.x0)
  const profile = frameOf(wall).top ?? []
  if (profile.some(([, y]) => Math.abs(y - (profile[0]?.[1] ?? y)) > 1e-9)) {
    return roofWallRects(wall, -halfW, halfW, openings, rect)
  }
  const full: WallRect[] = []
  const aroundOpenings: WallRect[] = []
  let from = -halfW
  for (const { x0, x1, y0, y1 } of openings) {
    if (x0 > from) full.push(rect(from, x0, 0, height))
    aroundOpenings.push(rect(x0, x1, 0, y0), rect(x0, x1, y1, height))
    // Never moves back, even if an opening ends inside an earlier one.
    from = Math.max(from, x1)
  }
  if (halfW > from) full.push(rect(from, halfW, 0, height))
  return [...full, ...aroundOpenings].filter(isPatchSized)
}
