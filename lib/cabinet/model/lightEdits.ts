/*
 * Changes the light settings of parts, cabinets and furniture in a layout. The setters find the
 * item, check that it can take the setting and then change it in place, returning either the item
 * or a refusal with its reason. The checks come before the writing, so a refused call leaves the
 * item as it was. aimFromCabDir() changes nothing: it only computes an aim, which a caller can
 * pass to setPartAim().
 */
import type { Triple } from '@/lib/cabinet/model/boxes'
import { getFurniture } from '@/lib/cabinet/model/furnitureGeometry'
import {
  getCabinet,
  refuse,
  type CabinetLayout,
  type LayoutCabinet,
  type LayoutFurniture,
  type LayoutPart,
  type Outcome,
  type SpotAim,
} from '@/lib/cabinet/model/layout'
import {
  applyLightPatch,
  headCount,
  isAimablePart,
  isLightFurniture,
  isLightPart,
  normAim,
  partAims,
  writeAims,
} from '@/lib/cabinet/model/lights'
import { clamp, isNum, radians } from '@/lib/cabinet/model/numbers'
import { isRecord } from '@/lib/cabinet/model/ownKeys'
import { findPart } from '@/lib/cabinet/model/partEdits'

type PartOutcome = Outcome<{ part: LayoutPart }>

/** Points one head of a spot, or all of them; null points straight down. */
export function setPartAim(
  layout: CabinetLayout,
  cabinetId: unknown,
  partId: unknown,
  aim: unknown,
  head?: unknown,
): PartOutcome {
  const part = findPart(layout, cabinetId, partId)?.part
  if (!part) return refuse('找不到零件')
  if (!isAimablePart(part.type)) return refuse('這個零件不是投射燈')
  const last = headCount(part.type) - 1
  const all = head === undefined || head === null
  if (!all && !(isNum(head) && Number.isInteger(head) && head >= 0 && head <= last)) {
    return refuse(`燈頭索引要是 0–${last}`)
  }
  // Only the form is checked here. Values out of range aren't refused; normAim() limits them, and
  // a tilt close to zero becomes null.
  if (aim !== null && !(isRecord(aim) && isNum(aim.tilt) && isNum(aim.azim))) {
    return refuse('方向格式不對（要 { tilt, azim }）')
  }
  // The list has one entry per head, so the heads that aren't chosen are written back with the aim
  // they had.
  writeAims(
    part,
    partAims(part).map((kept, i) => (all || i === head ? normAim(part.type, aim) : kept)),
  )
  return { ok: true, part }
}

export function setPartLight(
  layout: CabinetLayout,
  cabinetId: unknown,
  partId: unknown,
  settings: unknown,
): PartOutcome {
  const part = findPart(layout, cabinetId, partId)?.part
  if (!part) return refuse('找不到零件')
  if (!isLightPart(part.type)) return refuse('這個零件不是燈')
  // The verdict is either true or the reason for the refusal, so it must be compared with true: a
  // reason is truthy as well.
  const verdict = applyLightPatch(part, settings)
  return verdict === true ? { ok: true, part } : refuse(verdict)
}

export function setCabinetLight(
  layout: CabinetLayout,
  id: unknown,
  settings: unknown,
): Outcome<{ cabinet: LayoutCabinet }> {
  const cabinet = getCabinet(layout, id)
  if (!cabinet) return refuse('找不到櫃體')
  const verdict = applyLightPatch(cabinet, settings)
  return verdict === true ? { ok: true, cabinet } : refuse(verdict)
}

export function setFurnitureLight(
  layout: CabinetLayout,
  id: unknown,
  settings: unknown,
): Outcome<{ furniture: LayoutFurniture }> {
  const furniture = getFurniture(layout, id)
  if (!furniture) return refuse('找不到家具')
  if (!isLightFurniture(furniture.type)) return refuse('這件家具不是燈')
  const verdict = applyLightPatch(furniture, settings)
  return verdict === true ? { ok: true, furniture } : refuse(verdict)
}

const degrees = (angle: number) => (angle * 180) / Math.PI

/** The aim that points a spot along a direction in its cabinet. */
export function aimFromCabDir(
  part: Pick<LayoutPart, 'type'> & { rot?: number },
  [x, y, z]: Triple,
): SpotAim | null {
  const length = Math.hypot(x, y, z)
  if (length <= 1e-9) return null
  // The part's own rotation is taken out, because an aim is relative to the part. With rot 90, the
  // direction (0, -0.866, 0.5) gives atan2(0.5, 0), an azim of 90, and a tilt of 30.
  const cos = Math.cos(radians(part.rot ?? 0))
  const sin = Math.sin(radians(part.rot ?? 0))
  return normAim(part.type, {
    tilt: degrees(Math.acos(clamp(-y / length, -1, 1))),
    azim: degrees(Math.atan2(x * cos + z * sin, -x * sin + z * cos)),
  })
}
