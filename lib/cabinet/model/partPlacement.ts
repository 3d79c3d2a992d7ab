/*
 * Decides where a part may stand in a cabinet, proposes a valid spot near a given one and stores
 * accepted parts. canPlacePart holds the rules and answers true or a message; both other exported
 * functions finish by asking it. resolvePartPlacement snaps and clamps a position without changing
 * the layout, while placePart rounds, checks and then pushes the part into the cabinet. A surface
 * is named by its height, with 0 valid in every cabinet, and a host by its id. A hosted part keeps
 * the surface of its host, so the two must match.
 */
import { nextId } from '@/lib/cabinet/model/itemIds'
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
import { clamp, isNum, r4, snapTo } from '@/lib/cabinet/model/numbers'
import { own } from '@/lib/cabinet/model/ownKeys'
import {
  baseYFor,
  canHost,
  fitsArea,
  hostTopAt,
  isTopMount,
  normRot,
  partArea,
  partDims,
  partFootprint,
  ROT_STEP,
  STANDEE_MAX,
  STANDEE_MIN,
} from '@/lib/cabinet/model/partGeometry'
import { PART_TYPES, type PartTypeId } from '@/lib/cabinet/model/partTypes'
import { ceilingAbove, surfaceTop } from '@/lib/cabinet/model/shelves'

/** Headroom that a standing part needs. */
export const CLEARANCE = 0.005

/** Grid of part positions. */
export const SNAP = 0.01

export const OUTSIDE = '超出櫃內範圍'
export const STANDEE_SIZE = '立牌尺寸必須在 2–60 公分之間'
const RIDING_ITSELF = '不能疊在自己或自己上面的展示架上'

/** The photo and size of a standee. */
export interface StandeeExtra {
  asset?: unknown
  pw?: unknown
  ph?: unknown
}

export const standeeExtra = (part: LayoutPart): StandeeExtra | null =>
  part.type === 'standee' ? { asset: part.asset, pw: part.pw, ph: part.ph } : null

/**
 * The 1e-9 margins accept a side that floating-point arithmetic has left a hair outside the
 * limits.
 */
export const isStandeeSide = (value: unknown): value is number =>
  isNum(value) && value >= STANDEE_MIN - 1e-9 && value <= STANDEE_MAX + 1e-9

/**
 * A size that is not a number is left out altogether, so the geometry functions get no `pw` or
 * `ph` key for it instead of an undefined one.
 */
const sized = (type: PartTypeId, extra: StandeeExtra | null) => ({
  type,
  ...(isNum(extra?.pw) && { pw: extra.pw }),
  ...(isNum(extra?.ph) && { ph: extra.ph }),
})

/** Why a part is too high for its surface. */
export const heightReason = ({ shelves }: LayoutCabinet, surface: number) =>
  shelves.some((level) => level > surface)
    ? '高度放不下：上方層板太低（先把上面的層板移高或拆掉）'
    : '高度放不下：櫃內不夠高'

function canStandOn(
  host: LayoutPart | undefined,
  type: PartTypeId,
  surface: number,
  x: number,
  z: number,
  excluded: ReadonlySet<string> | null,
): Verdict {
  if (isTopMount(type)) return '吊頂燈具不能疊在展示架上'
  // A missing host fails here too, since undefined never equals a surface, so the lines below can
  // use `host` without a null check.
  if (host?.surface !== surface) return '宿主展示架不存在'
  if (!canHost(host.type)) return '這個展示架不能承載東西'
  // `excluded` names the parts that can't serve as host, such as a moved stand and whatever rides
  // on it; without it a stack could end up carrying itself.
  if (excluded?.has(host.id)) return RIDING_ITSELF
  return hostTopAt(host, x, z)?.inside ? true : '中心點不在宿主的頂面上'
}

/** Whether a part may stand at a place; parts are never tested against each other. */
export function canPlacePart(
  layout: CabinetLayout,
  cabinetId: unknown,
  type: unknown,
  surface: unknown,
  x: unknown,
  z: unknown,
  rot: unknown = 0,
  hostId: unknown = null,
  excluded: ReadonlySet<string> | null = null,
  extra: StandeeExtra | null = null,
  skipHeight = false,
): Verdict {
  const cabinet = getCabinet(layout, cabinetId)
  if (!cabinet) return '找不到櫃體'
  if (!own(PART_TYPES, type)) return '未知的零件型號'
  // Shelf heights are compared exactly, so callers must pass a value taken from `shelves`, not a
  // recomputed one.
  if (!isNum(surface) || (surface !== 0 && !cabinet.shelves.includes(surface))) {
    return '承載面不存在'
  }
  if (!isNum(x) || !isNum(z)) return '位置無效'
  // A full turn is not read as 0: 360 is refused, and so is 350, which is no multiple of the step.
  // Callers with free angles go through normRot first.
  if (!isNum(rot) || rot < 0 || rot > 360 - ROT_STEP || rot % ROT_STEP !== 0) {
    return '角度必須是 15 度的倍數（0–345）'
  }
  if (!PART_TYPES[type].rot && rot !== 0) return '這個零件不能旋轉'
  // Without `extra` a standee's size goes unchecked here; placePart refuses such a standee before
  // it gets this far.
  if (type === 'standee' && extra && !(isStandeeSide(extra.pw) && isStandeeSide(extra.ph))) {
    return STANDEE_SIZE
  }
  const part = sized(type, extra)
  const area = partArea(cabinetInner(cabinet))
  if (!fitsArea(area, partFootprint(part, rot), { x, z })) return OUTSIDE
  // Null and undefined both mean "no host". Any other value demands one, so an id that matches no
  // part is refused and the part does not drop to the surface.
  const stacked = hostId !== null && hostId !== undefined
  const host = stacked ? cabinet.parts.find(({ id }) => id === hostId) : undefined
  if (stacked) {
    const verdict = canStandOn(host, type, surface, x, z, excluded)
    if (verdict !== true) return verdict
  }
  if (skipHeight) return true
  const base = baseYFor(cabinet, type, surface, x, z, host ?? null)
  // A hung part must not reach below the surface, while a standing one needs its height plus the
  // headroom under the ceiling. A part 0.1 high with its base at 0.4 needs a ceiling at 0.505 or
  // more, less the tiny tolerance.
  const fits = isTopMount(type)
    ? base >= surfaceTop(cabinet, surface) - 1e-6
    : base + partDims(part).h + CLEARANCE <= ceilingAbove(cabinet, surface) + 1e-6
  return fits ? true : heightReason(cabinet, surface)
}

/**
 * A proposal carries a position even when `ok` is false. `reason` is true exactly when `ok` is,
 * and otherwise holds the message.
 */
export interface PartProposal {
  surface: number
  x: number
  z: number
  rot: number
  on: string | null
  baseY: number
  ok: boolean
  reason: Verdict
}

/** The valid position nearest to a proposed one, or the reason why there is none. */
export function resolvePartPlacement(
  layout: CabinetLayout,
  cabinetId: unknown,
  type: unknown,
  surface: number,
  x: number,
  z: number,
  rot: unknown = 0,
  hostId: string | null = null,
  excluded: ReadonlySet<string> | null = null,
  extra: StandeeExtra | null = null,
): PartProposal | null {
  const cabinet = getCabinet(layout, cabinetId)
  // Null is kept for an unknown cabinet or type; every other failure comes back as a proposal with
  // a reason.
  if (!cabinet || !own(PART_TYPES, type)) return null
  const turn = normRot(type, rot)
  const { hw, hd } = partFootprint(sized(type, extra), turn)
  const area = partArea(cabinetInner(cabinet))
  // Keeps the position as it was asked for, neither snapped nor clamped, and rests it on the plain
  // surface without a host.
  const impossible = (reason: string): PartProposal => {
    const baseY = surfaceTop(cabinet, surface)
    return { surface, x, z, rot: turn, on: null, baseY, ok: false, reason }
  }
  // The lower clamp limit must not lie above the upper one. The slack of 0.1 mm lets in a part
  // that is exactly as wide as the space despite rounding errors.
  if (area.x0 + hw > area.x1 - hw + 1e-4 || area.z0 + hd > area.z1 - hd + 1e-4) {
    return impossible('零件比櫃內空間大')
  }

  let host: LayoutPart | null = null
  // Clamping comes after snapping, so the edge of the space wins over the grid: with an upper
  // limit of 0.237, an x of 0.238 snaps to 0.24 and ends at 0.237.
  let place = {
    x: r4(clamp(snapTo(x, SNAP), area.x0 + hw, area.x1 - hw)),
    z: r4(clamp(snapTo(z, SNAP), area.z0 + hd, area.z1 - hd)),
  }
  // For a hung part the host id is dropped without an error, so `on` stays null.
  if (hostId !== null && !isTopMount(type)) {
    host = cabinet.parts.find(({ id }) => id === hostId) ?? null
    if (host && excluded?.has(host.id)) return impossible(RIDING_ITSELF)
    // The host's top supplies the final x and z in place of the clamped ones. Whether they lie
    // inside the top and the cabinet is left to canPlacePart below.
    const top =
      host?.surface === surface &&
      canHost(host.type) &&
      hostTopAt(host, snapTo(x, SNAP), snapTo(z, SNAP))
    if (!top) return impossible('不能疊在這個展示架上')
    place = { x: top.x, z: top.z }
  }
  const on = host?.id ?? null
  // The adjusted position is judged, not the requested one, and the height check is not skipped
  // here.
  const reason = canPlacePart(
    layout,
    cabinetId,
    type,
    surface,
    place.x,
    place.z,
    turn,
    on,
    excluded,
    extra,
  )
  const baseY = baseYFor(cabinet, type, surface, place.x, place.z, host)
  return { surface, ...place, rot: turn, on, baseY, ok: reason === true, reason }
}

/** Adds a part. A stored one can keep its id with `keptId`. */
export function placePart(
  layout: CabinetLayout,
  cabinetId: unknown,
  type: unknown,
  surface: unknown,
  x: unknown,
  z: unknown,
  rot: unknown = 0,
  hostId: string | null = null,
  extra: StandeeExtra | null = null,
  skipHeight = false,
  keptId?: string,
): Outcome<{ part: LayoutPart }> {
  // Stays empty for other types, so a photo passed along with them is never stored.
  const photo: Pick<LayoutPart, 'asset' | 'pw' | 'ph'> = {}
  if (type === 'standee') {
    const { asset, pw, ph } = extra ?? {}
    if (typeof asset !== 'string' || !asset || !isStandeeSide(pw) || !isStandeeSide(ph)) {
      return refuse('立牌缺少照片或尺寸不合法')
    }
    Object.assign(photo, { asset, pw: r4(pw), ph: r4(ph) })
  }
  // Checks the rounded position, since that is stored: it must still be valid when it is read.
  const place = { x: isNum(x) ? r4(x) : NaN, z: isNum(z) ? r4(z) : NaN }
  const verdict = canPlacePart(
    layout,
    cabinetId,
    type,
    surface,
    place.x,
    place.z,
    rot,
    hostId,
    null,
    type === 'standee' ? photo : null,
    skipHeight,
  )
  if (verdict !== true) return refuse(verdict)
  // Built only after every check has passed. Adding 0 turns -0, which passes the checks because it
  // equals 0, into a plain 0.
  const part: LayoutPart = {
    id: keptId ?? nextId(layout, 'p'),
    type: type as PartTypeId,
    surface: Number(surface) + 0,
    ...place,
    rot: Number(rot) + 0,
    ...(hostId !== null && { on: hostId }),
    ...photo,
  }
  // canPlacePart has already found this cabinet, so the optional call does not skip the push.
  getCabinet(layout, cabinetId)?.parts.push(part)
  return { ok: true, part }
}
