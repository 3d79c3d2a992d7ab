import type { Box } from '@/lib/cabinet/model/boxes'
import type { InnerBox } from '@/lib/cabinet/model/cabinetTypes'
import { turnedHalves, type FloorRect } from '@/lib/cabinet/model/floorPlan'
import type { PartTop } from '@/lib/cabinet/model/hostTops'
import type { LayoutCabinet, LayoutPart } from '@/lib/cabinet/model/layout'
import { clamp, isNum, r4, radians, snapTurn } from '@/lib/cabinet/model/numbers'
import { own } from '@/lib/cabinet/model/ownKeys'
import { PART_TYPES, type PartTypeId } from '@/lib/cabinet/model/partTypes'
import type { FloorPoint } from '@/lib/cabinet/model/roomWalls'
import { ceilingAbove, surfaceTop } from '@/lib/cabinet/model/shelves'

/** Parts turn in steps of this many degrees. */
export const ROT_STEP = 15

/** How far a footprint may reach past the cabinet's interior. */
export const PART_SLACK = { side: 0.02, front: 0.05 } as const

export const STANDEE_DEPTH = 0.04
export const STANDEE_MIN = 0.02
export const STANDEE_MAX = 0.6

type Sized = Pick<LayoutPart, 'type' | 'pw' | 'ph'>
type Posed = Pick<LayoutPart, 'type' | 'x' | 'z' | 'rot'>

export function partDims({ type, pw, ph }: Sized): { w: number; d: number; h: number } {
  const { w, d, h } = PART_TYPES[type]
  if (type !== 'standee') return { w, d, h }
  return { w: isNum(pw) ? pw : w, d: STANDEE_DEPTH, h: isNum(ph) ? ph : h }
}

/** Half the width and depth of a part's bounding box in its cabinet, after a rotation. */
export function partFootprint(part: PartTypeId | Sized, rot = 0) {
  const sized = typeof part === 'string' ? { type: part } : part
  const keepsSize = PART_TYPES[sized.type].round || sized.type === 'standee'
  return turnedHalves(partDims(sized), keepsSize ? 0 : rot)
}

/** Where footprints may lie in a cabinet. */
export const partArea = ({ x0, x1, z0, z1 }: InnerBox): FloorRect => ({
  x0: x0 - PART_SLACK.side,
  x1: x1 + PART_SLACK.side,
  z0,
  z1: z1 + PART_SLACK.front,
})

/** Whether a footprint around a point stays in the area. */
export const fitsArea = (
  area: FloorRect,
  { hw, hd }: { hw: number; hd: number },
  { x, z }: FloorPoint,
) =>
  x - hw >= area.x0 - 1e-4 &&
  x + hw <= area.x1 + 1e-4 &&
  z - hd >= area.z0 - 1e-4 &&
  z + hd <= area.z1 + 1e-4

/** Converts a point from the cabinet's frame to the part's. */
export function toPartFrame({ x, z, rot }: Posed, px: number, pz: number): FloorPoint {
  const cos = Math.cos(radians(rot))
  const sin = Math.sin(radians(rot))
  return {
    x: (px - x) * cos + (pz - z) * sin,
    z: -(px - x) * sin + (pz - z) * cos,
  }
}

/** Converts a point from the part's frame to the cabinet's. */
export function fromPartFrame(
  { x, z, rot }: Omit<Posed, 'type'>,
  lx: number,
  lz: number,
): FloorPoint {
  const cos = Math.cos(radians(rot))
  const sin = Math.sin(radians(rot))
  return { x: x + lx * cos - lz * sin, z: z + lx * sin + lz * cos }
}

export const partTops = (type: unknown): readonly PartTop[] =>
  (own(PART_TYPES, type) && PART_TYPES[type].tops) || []

export const isTopMount = (type: unknown) =>
  own(PART_TYPES, type) && PART_TYPES[type].mount === 'top'

/** Whether other parts may stand on a type. */
export const canHost = (type: unknown) => !isTopMount(type) && partTops(type).length > 0

/** How far a point lies from a rectangle; 0 inside it. */
export const distanceTo = ({ x0, x1, z0, z1 }: FloorRect, { x, z }: FloorPoint) =>
  Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(z0 - z, 0, z - z1))

/** The host's top nearest to a point (if equal, the higher one), and the point moved onto it. */
export function hostTopAt(host: Posed, x: number, z: number) {
  const local = toPartFrame(host, x, z)
  let best: { top: PartTop; index: number; distance: number } | null = null
  for (const [index, top] of partTops(host.type).entries()) {
    const distance = distanceTo(top, local)
    const nearer = !best || distance < best.distance - 1e-9
    if (nearer || (best && distance <= best.distance + 1e-9 && top.y > best.top.y)) {
      best = { top, index, distance }
    }
  }
  if (!best) return null
  const { top, index, distance } = best
  const onTop = fromPartFrame(host, clamp(local.x, top.x0, top.x1), clamp(local.z, top.z0, top.z1))
  return { y: top.y, index, inside: distance <= 1e-4, x: r4(onTop.x), z: r4(onTop.z) }
}

/** The part on which the given part stands. */
export const hostOf = (cabinet: LayoutCabinet, part: LayoutPart): LayoutPart | null =>
  (part.on !== undefined &&
    cabinet.parts.find(
      (other) => other.id === part.on && other !== part && other.surface === part.surface,
    )) ||
  null

/** Stacks are only followed this far down, so that a loop in the data can't hang the app. */
const DEEPEST_STACK = 16

/** The height at which a part's base stands or hangs. */
export function baseYFor(
  cabinet: LayoutCabinet,
  type: PartTypeId,
  surface: number,
  x: number,
  z: number,
  host: LayoutPart | null,
  depth = 0,
): number {
  if (isTopMount(type)) return ceilingAbove(cabinet, surface) - PART_TYPES[type].h
  const top = host && depth < DEEPEST_STACK && canHost(host.type) && hostTopAt(host, x, z)
  return top ? partBaseY(cabinet, host, depth + 1) + top.y : surfaceTop(cabinet, surface)
}

export const partBaseY = (cabinet: LayoutCabinet, part: LayoutPart, depth = 0): number =>
  baseYFor(cabinet, part.type, part.surface, part.x, part.z, hostOf(cabinet, part), depth)

export function partBounds(cabinet: LayoutCabinet, part: LayoutPart): Box {
  const { hw, hd } = partFootprint(part, part.rot)
  const y0 = partBaseY(cabinet, part)
  return {
    x0: part.x - hw,
    x1: part.x + hw,
    y0,
    y1: y0 + partDims(part).h,
    z0: part.z - hd,
    z1: part.z + hd,
  }
}

/** Everything stacked on a part, the lowest first. */
export function partDescendants(cabinet: LayoutCabinet, part: LayoutPart): LayoutPart[] {
  const found = new Set([part])
  // Iterating over a Set includes the members that the loop adds.
  for (const host of found) {
    for (const other of cabinet.parts) if (other.on === host.id) found.add(other)
  }
  found.delete(part)
  return [...found]
}

/** Rounds a rotation to one that the part type allows; 0 for types that can't rotate. */
export const normRot = (type: unknown, rot: unknown): number =>
  own(PART_TYPES, type) && PART_TYPES[type].rot && isNum(rot) ? snapTurn(rot, ROT_STEP) : 0
