/*
 * Finds what a pointer ray meets in a cabinet: a part, a shelf or a point on an inside face. Rays
 * are an origin `o` and a direction `d`, and candidates are compared by their distance factor t
 * along `d`, the smallest winning. interiorPick moves the ray's start just inside the cabinet and
 * hands it to interiorHit, which expects an origin there; if that finds nothing, it falls back to
 * the back plane.
 */
import { rayBox, type Triple } from '@/lib/cabinet/model/boxes'
import { cabinetBounds } from '@/lib/cabinet/model/cabinetGeometry'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import {
  cabinetInner,
  type CabinetLayout,
  type LayoutCabinet,
  type LayoutPart,
} from '@/lib/cabinet/model/layout'
import { clamp } from '@/lib/cabinet/model/numbers'
import { partBounds } from '@/lib/cabinet/model/partGeometry'
import { shelfBottom, shelfBounds, surfaceTop } from '@/lib/cabinet/model/shelves'

export type InteriorFace =
  'floor' | 'shelf' | 'top' | 'shelfUnder' | 'back' | 'front' | 'left' | 'right'

/**
 * Index into a Triple: 0 for x, 1 for y and 2 for z.
 */
type Axis = 0 | 1 | 2

/** The first inside face of a cabinet that a ray from inside it meets. */
export function interiorHit(
  cabinet: LayoutCabinet,
  o: Triple,
  d: Triple,
): { p: Triple; face: InteriorFace } | null {
  const inner = cabinetInner(cabinet)
  const { shelves } = cabinet
  const planes: { axis: Axis; at: number; face: InteriorFace }[] = []
  // The sign of each direction component halves the candidates: a falling ray can meet only the
  // floor and shelf tops, a rising one only the ceiling and shelf undersides.
  if (d[1] < 0) {
    planes.push({ axis: 1, at: inner.y0, face: 'floor' })
    for (const level of shelves) {
      const at = surfaceTop(cabinet, level)
      // Shelves above the start are left out, with a little slack for a ray that starts right on a
      // surface.
      if (at <= o[1] + 1e-4) planes.push({ axis: 1, at, face: 'shelf' })
    }
  } else {
    planes.push({ axis: 1, at: inner.y1, face: 'top' })
    for (const level of shelves) {
      const at = shelfBottom(level)
      if (at >= o[1] - 1e-4) planes.push({ axis: 1, at, face: 'shelfUnder' })
    }
  }
  planes.push(
    d[2] < 0 ? { axis: 2, at: inner.z0, face: 'back' } : { axis: 2, at: inner.z1, face: 'front' },
    d[0] < 0 ? { axis: 0, at: inner.x0, face: 'left' } : { axis: 0, at: inner.x1, face: 'right' },
  )

  // Skips the plane's own axis, where the point lies on the plane by construction and only
  // rounding could push it out.
  const within = ([x, y, z]: Triple, axis: Axis) =>
    (axis === 0 || (x >= inner.x0 - 1e-4 && x <= inner.x1 + 1e-4)) &&
    (axis === 1 || (y >= inner.y0 - 1e-4 && y <= inner.y1 + 1e-4)) &&
    (axis === 2 || (z >= inner.z0 - 1e-4 && z <= inner.z1 + 1e-4))

  let best: { p: Triple; face: InteriorFace } | null = null
  let nearest = Infinity
  for (const { axis, at, face } of planes) {
    // A ray parallel to the plane never meets it, and dividing by a component near zero would give
    // a useless t.
    if (Math.abs(d[axis]) < 1e-12) continue
    const t = (at - o[axis]) / d[axis]
    const p: Triple = [o[0] + d[0] * t, o[1] + d[1] * t, o[2] + d[2] * t]
    // Drops planes at or behind the start. On a tie the earlier plane stays, so the floor wins
    // over the back where they meet.
    if (t <= 1e-6 || t >= nearest || !within(p, axis)) continue
    best = { p, face }
    nearest = t
  }
  return best
}

/** Whether a ray that hits a cabinet also grabs it: types with `grabH` only up to that height. */
export function hitsCabinetBody(cabinet: Pick<LayoutCabinet, 'type'>, o: Triple, d: Triple) {
  const { grabH } = CABINET_TYPES[cabinet.type]
  return grabH === undefined || rayBox(o, d, { ...cabinetBounds(cabinet), y1: grabH }) !== null
}

export type CabinetPick =
  { kind: 'part'; part: LayoutPart } | { kind: 'shelf'; k: number } | { kind: 'cabinet' }

/** The nearest part or shelf on a ray, else the cabinet itself. */
export function pickInCabinet(
  _layout: CabinetLayout,
  cabinet: LayoutCabinet,
  o: Triple,
  d: Triple,
): CabinetPick {
  let best: CabinetPick = { kind: 'cabinet' }
  let nearest = Infinity
  const offer = (t: number | null, pick: CabinetPick) => {
    // Because a tie keeps the earlier offer, a part wins over a shelf at the same distance.
    if (t === null || t >= nearest) return
    best = pick
    nearest = t
  }
  for (const part of cabinet.parts) {
    offer(rayBox(o, d, partBounds(cabinet, part), 0.003), { kind: 'part', part })
  }
  for (const k of cabinet.shelves) {
    offer(rayBox(o, d, shelfBounds(cabinet, k), 0.004), { kind: 'shelf', k })
  }
  return best
}

/** The point of a cabinet's interior under the pointer. */
export function interiorPick(cabinet: LayoutCabinet, o: Triple, d: Triple): Triple {
  const inner = cabinetInner(cabinet)
  const at = (t: number): Triple => [o[0] + d[0] * t, o[1] + d[1] * t, o[2] + d[2] * t]
  const enter = rayBox(o, d, inner)
  // The small step past the entry point keeps the face just crossed from counting as the hit.
  const hit = enter === null ? null : interiorHit(cabinet, at(enter + 0.00001), d)
  if (hit) return hit.p
  // Extends the ray to the back plane, or takes the origin if it runs parallel to that plane.
  // Clamping then keeps the result within the interior even when the ray misses the cabinet.
  const [x, y] = at(Math.abs(d[2]) > 1e-9 ? (inner.z0 - o[2]) / d[2] : 0)
  return [clamp(x, inner.x0, inner.x1), clamp(y, inner.y0, inner.y1), inner.z0]
}
