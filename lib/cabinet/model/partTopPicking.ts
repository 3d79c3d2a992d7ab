/*
 * Finds the tops of parts that a ray points at, as places where another part could go.
 * topCandidates drops hung parts and those left out, gathers the hits of each remaining part from
 * candidatesOn and sorts them by `t`, the distance along the ray in multiples of `d`. A ray
 * falling from above meets the plane of a top directly. Tops that it can't meet that way may still
 * be chosen by sideTopAt, through the side of the part's bounds.
 */
import { rayBox, type Triple } from '@/lib/cabinet/model/boxes'
import type { PartTop } from '@/lib/cabinet/model/hostTops'
import type { LayoutCabinet, LayoutPart } from '@/lib/cabinet/model/layout'
import { clamp } from '@/lib/cabinet/model/numbers'
import {
  distanceTo,
  fromPartFrame,
  isTopMount,
  partBaseY,
  partBounds,
  partTops,
  toPartFrame,
} from '@/lib/cabinet/model/partGeometry'

/** The middle, height and half sizes of a part's top. */
export function partTopInfo(cabinet: LayoutCabinet, part: LayoutPart, index = 0) {
  const top = partTops(part.type)[index]
  if (!top || isTopMount(part.type)) return null
  // Only the middle is carried over into the cabinet's frame; the half sizes stay in the part's
  // own frame, so a turned part's angle must still be applied to them.
  const { x, z } = fromPartFrame(part, (top.x0 + top.x1) / 2, (top.z0 + top.z1) / 2)
  return {
    cx: x,
    cz: z,
    y: partBaseY(cabinet, part) + top.y,
    hw: (top.x1 - top.x0) / 2,
    hd: (top.z1 - top.z0) / 2,
    index,
  }
}

/** A top that a ray points at, on which a part could be placed. */
export interface TopCandidate {
  part: LayoutPart
  index: number
  y: number
  x: number
  z: number
  t: number
  /** The ray met the host's side. */
  side?: true
}

/**
 * Here `y` is a height in the cabinet, while `top.y` counts from the part's base.
 */
interface SideTop {
  top: PartTop
  index: number
  y: number
}

/** The top to use if a ray hits the host's side: the nearest one above the hit, or the highest. */
function sideTopAt(tops: readonly SideTop[], height: number, at: { x: number; z: number }) {
  // A top with `under` can be reached only from that far below it: at height 0.14 with 0.01 under
  // it, hits from 0.13 to 0.14 count.
  const inBand = tops.filter(
    ({ top: { under }, y }) =>
      under === undefined || (height >= y - under - 0.000001 && height <= y + 0.000001),
  )
  const above = inBand.filter(({ y }) => y >= height - 0.000001)
  const [first, ...others] = above.length > 0 ? above : inBand
  if (!first) return null
  // With tops at 0.05 and 0.1 and no `under`, a hit at 0.07 leaves just the upper one; a hit at
  // 0.03 leaves both, and the one horizontally closer wins. A tie keeps the earlier top.
  return others.reduce((best, next) => {
    const better =
      above.length > 0
        ? distanceTo(next.top, at) < distanceTo(best.top, at) - 1e-9
        : next.y > best.y
    return better ? next : best
  }, first)
}

function candidatesOn(cabinet: LayoutCabinet, part: LayoutPart, o: Triple, d: Triple) {
  const base = partBaseY(cabinet, part)
  const found: TopCandidate[] = []
  const sides: SideTop[] = []
  for (const [index, top] of partTops(part.type).entries()) {
    const y = base + top.y
    // Zero marks a top that the ray can't meet from above, because it starts too low or doesn't
    // fall. Starting at 1 with a fall of 0.5, it meets a top at 0.1 at t = 1.8.
    const t = d[1] < -1e-9 && o[1] > y + 1e-9 ? (y - o[1]) / d[1] : 0
    if (t <= 0) {
      sides.push({ top, index, y })
      continue
    }
    const x = o[0] + d[0] * t
    const z = o[2] + d[2] * t
    const local = toPartFrame(part, x, z)
    const onTop =
      local.x >= top.x0 - 1e-9 &&
      local.x <= top.x1 + 1e-9 &&
      local.z >= top.z0 - 1e-9 &&
      local.z <= top.z1 + 1e-9
    // A top whose plane is met outside its edges is dropped here and is not offered through the
    // side either.
    if (onTop) found.push({ part, index, y, x, z, t })
  }
  const t = sides.length > 0 ? rayBox(o, d, partBounds(cabinet, part)) : null
  if (t === null || t <= 1e-9) return found
  const height = o[1] + d[1] * t
  const local = toPartFrame(part, o[0] + d[0] * t, o[2] + d[2] * t)
  // A hit at the base or lower, as from underneath, selects no top.
  const side = height > base + 0.000001 ? sideTopAt(sides, height, local) : null
  if (!side) return found
  const { x0, x1, z0, z1 } = side.top
  // A side hit lies at the edge, so the point is drawn inwards by 12 mm, or by 30% of a narrow
  // top: 0.03 wide gives 9 mm. Two such rims can't cross.
  const rimX = Math.min(0.012, 0.3 * (x1 - x0))
  const rimZ = Math.min(0.012, 0.3 * (z1 - z0))
  const point = fromPartFrame(
    part,
    clamp(local.x, x0 + rimX, x1 - rimX),
    clamp(local.z, z0 + rimZ, z1 - rimZ),
  )
  return [...found, { part, index: side.index, y: side.y, ...point, t, side: true as const }]
}

/** Every top of the cabinet's parts that a ray points at, the nearest first. */
export const topCandidates = (
  cabinet: LayoutCabinet,
  o: Triple,
  d: Triple,
  leaveOut: ReadonlySet<string> | null = null,
): TopCandidate[] =>
  cabinet.parts
    .filter(({ id, type }) => !isTopMount(type) && !leaveOut?.has(id))
    .flatMap((part) => candidatesOn(cabinet, part, o, d))
    .sort((a, b) => a.t - b.t)
