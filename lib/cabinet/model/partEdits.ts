/*
 * Changes parts that already stand in a cabinet: their size, rotation, place or removal. Parts
 * form stacks through their "on" field, which holds the id of the host, and each edit has to leave
 * these links and the positions in agreement. A refused edit returns a reason and leaves the
 * layout as it was. Resizing and rotating get there by checking first and writing last; moving has
 * to write first, because its checks read the new positions, and restores the old state on
 * failure.
 */
import {
  cabinetInner,
  getCabinet,
  refuse,
  type CabinetLayout,
  type LayoutCabinet,
  type LayoutPart,
  type Outcome,
  type Verdict,
} from '@/lib/cabinet/model/layout'
import { r4, radians } from '@/lib/cabinet/model/numbers'
import {
  canHost,
  fitsArea,
  hostOf,
  hostTopAt,
  isTopMount,
  normRot,
  partArea,
  partBaseY,
  partDescendants,
  partDims,
  partFootprint,
  ROT_STEP,
} from '@/lib/cabinet/model/partGeometry'
import {
  canPlacePart,
  CLEARANCE,
  heightReason,
  isStandeeSide,
  OUTSIDE,
  resolvePartPlacement,
  STANDEE_SIZE,
  standeeExtra,
} from '@/lib/cabinet/model/partPlacement'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'
import { ceilingAbove } from '@/lib/cabinet/model/shelves'

type PartOutcome = Outcome<{ part: LayoutPart }>

const MISSING = '找不到零件'

/** A part with its cabinet, or null when either is missing. */
export function findPart(layout: CabinetLayout, cabinetId: unknown, partId: unknown) {
  const cabinet = getCabinet(layout, cabinetId)
  const part = cabinet?.parts.find(({ id }) => id === partId)
  return cabinet && part ? { cabinet, part } : null
}

/** Gives a photo standee another size. */
export function resizePart(
  layout: CabinetLayout,
  cabinetId: unknown,
  partId: unknown,
  pw: unknown,
  ph: unknown,
): PartOutcome {
  const found = findPart(layout, cabinetId, partId)
  if (!found) return refuse(MISSING)
  const { cabinet, part } = found
  if (part.type !== 'standee') return refuse('只有照片立牌能改尺寸')
  // The check comes before the rounding, so a side that misses a limit by a rounding error can
  // pass and is stored as the limit itself, such as 0.6000000005 as 0.6.
  if (!isStandeeSide(pw) || !isStandeeSide(ph)) return refuse(STANDEE_SIZE)
  const { type, surface, x, z, rot, on = null, asset } = part
  const size = { pw: r4(pw), ph: r4(ph) }
  const extra = { asset, ...size }
  const verdict = canPlacePart(layout, cabinet.id, type, surface, x, z, rot, on, null, extra)
  if (verdict !== true) return refuse(verdict)
  Object.assign(part, size)
  return { ok: true, part }
}

/** Removes a part; what stood on it comes down onto its host or the surface. */
export function removePart(
  layout: CabinetLayout,
  cabinetId: unknown,
  partId: unknown,
): PartOutcome {
  // Looked up without findPart, because a missing cabinet has its own reason here.
  const cabinet = getCabinet(layout, cabinetId)
  if (!cabinet) return refuse('找不到櫃體')
  const part = cabinet.parts.find(({ id }) => id === partId)
  if (!part) return refuse(MISSING)
  const host = hostOf(cabinet, part)
  // Only parts directly on the removed one need a new host; those higher up keep theirs and come
  // down with them.
  for (const rider of cabinet.parts) {
    if (rider.on !== part.id) continue
    // x and z stay as they are, so a rider passes to the host below only if its centre lies on one
    // of that host's tops. Otherwise it loses its link and stands on the surface.
    const carried = host && canHost(host.type) && hostTopAt(host, rider.x, rider.z)?.inside
    if (carried) rider.on = host.id
    else delete rider.on
  }
  cabinet.parts.splice(cabinet.parts.indexOf(part), 1)
  return { ok: true, part }
}

type Pose = Pick<LayoutPart, 'x' | 'z' | 'rot'>

/** Rotates a part together with what stands on it. */
export function rotatePart(
  layout: CabinetLayout,
  cabinetId: unknown,
  partId: unknown,
  steps: number,
): PartOutcome {
  const found = findPart(layout, cabinetId, partId)
  if (!found) return refuse(MISSING)
  const { cabinet, part } = found
  if (!PART_TYPES[part.type].rot) return refuse('這個零件不能旋轉')
  const placed = resolvePartPlacement(
    layout,
    cabinet.id,
    part.type,
    part.surface,
    part.x,
    part.z,
    part.rot + steps * ROT_STEP,
    part.on ?? null,
    null,
    standeeExtra(part),
  )
  if (!placed) return refuse('無法放置')
  if (placed.reason !== true) return refuse(placed.reason)

  // Taken from the accepted rotation, not from the steps: 90 plus 18 steps of 15 is stored as 0,
  // which gives -90, the same turn as 270.
  const turn = placed.rot - part.rot
  const cos = Math.cos(radians(turn))
  const sin = Math.sin(radians(turn))
  const area = partArea(cabinetInner(cabinet))
  // New poses are collected here and the parts stay untouched until all fit. Riders come lowest
  // first, so the pose of a rider's host is already in the map when keptOnHost asks for it.
  const poses = new Map<LayoutPart, Pose>([[part, { x: placed.x, z: placed.z, rot: placed.rot }]])
  for (const rider of partDescendants(cabinet, part)) {
    // Offsets are measured from the part at the bottom, so the whole stack turns around one
    // centre.
    const dx = rider.x - part.x
    const dz = rider.z - part.z
    const turned = {
      x: r4(placed.x + dx * cos - dz * sin),
      z: r4(placed.z + dx * sin + dz * cos),
      rot: normRot(rider.type, rider.rot + turn),
    }
    const pose = { ...turned, ...keptOnHost(cabinet, rider, turned, poses) }
    if (!fitsArea(area, partFootprint(rider, pose.rot), pose)) {
      return refuse('上面的展示架轉了會超出櫃內範圍')
    }
    poses.set(rider, pose)
  }
  for (const [member, pose] of poses) Object.assign(member, pose)
  return { ok: true, part }
}

/**
 * The corrected position of a rider that would end up beside its host's top, through rounding or
 * because the host can't rotate. Without it, the stack would fall apart when the layout is read.
 */
function keptOnHost(
  cabinet: LayoutCabinet,
  rider: LayoutPart,
  { x, z }: Pose,
  poses: ReadonlyMap<LayoutPart, Pose>,
) {
  const host = hostOf(cabinet, rider)
  // The host is looked at in its new pose, which isn't written to it yet.
  const top = host && hostTopAt({ ...host, ...poses.get(host) }, x, z)
  return top && !top.inside ? { x: top.x, z: top.z } : {}
}

/** Whether a member of a moved stack fits at its new place. */
function canFitAfterMove(cabinet: LayoutCabinet, member: LayoutPart): Verdict {
  // The base height follows the chain of hosts, so the whole stack must already be at its new
  // place when this runs.
  const top = partBaseY(cabinet, member) + partDims(member).h + CLEARANCE
  // Parts that hang from above take their height from the ceiling itself, so only standing ones
  // can be too tall.
  if (!isTopMount(member.type) && top > ceilingAbove(cabinet, member.surface) + 1e-6) {
    return heightReason(cabinet, member.surface)
  }
  const area = partArea(cabinetInner(cabinet))
  return fitsArea(area, partFootprint(member, member.rot), member) ? true : OUTSIDE
}

/** Moves a part with its whole stack, also into another cabinet. */
export function movePart(
  layout: CabinetLayout,
  sourceId: unknown,
  partId: unknown,
  targetId: unknown,
  surface: number,
  x: number,
  z: number,
  hostId: string | null = null,
): Outcome<{ part: LayoutPart; cabId: string }> {
  const found = findPart(layout, sourceId, partId)
  if (!found) return refuse(MISSING)
  const { cabinet: source, part } = found
  const target = getCabinet(layout, targetId)
  if (!target) return refuse('找不到櫃體')
  const group = [part, ...partDescendants(source, part)]
  // The ids of the whole stack are passed along so that the part can't be put on itself or on
  // something it carries.
  const placed = resolvePartPlacement(
    layout,
    target.id,
    part.type,
    surface,
    x,
    z,
    part.rot,
    hostId,
    new Set(group.map(({ id }) => id)),
    standeeExtra(part),
  )
  if (!placed) return refuse('無法放置')
  if (placed.reason !== true) return refuse(placed.reason)

  const before = group.map((member) => ({ ...member }))
  // The original arrays are kept, not copied: the change of cabinet below builds new ones, so
  // putting these back restores both lists with their order.
  const lists = { source: source.parts, target: target.parts }
  const dx = placed.x - part.x
  const dz = placed.z - part.z
  if (target !== source) {
    source.parts = source.parts.filter((other) => !group.includes(other))
    target.parts = [...target.parts, ...group]
  }
  // Riders need the new surface too, because hostOf only finds a host on the same surface.
  for (const member of group) {
    member.surface = placed.surface
    member.x = r4(member.x + dx)
    member.z = r4(member.z + dz)
  }
  // Sets the accepted position again without the rounding of the loop, which could push a part at
  // the very edge out of the slack.
  part.x = placed.x
  part.z = placed.z
  if (placed.on === null) delete part.on
  else part.on = placed.on

  for (const member of group) {
    const verdict = canFitAfterMove(target, member)
    if (verdict === true) continue
    source.parts = lists.source
    target.parts = lists.target
    // Object.assign can't remove a key that the copy lacks, so a link gained in the move has to be
    // deleted first.
    group.forEach((moved, i) => {
      delete moved.on
      Object.assign(moved, before[i])
    })
    return refuse(member === part ? verdict : `上面疊的展示架在新位置放不下（${verdict}）`)
  }
  return { ok: true, part, cabId: target.id }
}
