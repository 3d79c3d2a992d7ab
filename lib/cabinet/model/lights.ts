import type { Triple } from '@/lib/cabinet/model/boxes'
import { isLampFurniture } from '@/lib/cabinet/model/furnitureTypes'
import type { LayoutPart, LightFields, SpotAim, Verdict } from '@/lib/cabinet/model/layout'
import { clamp, isNum, radians, snapTo } from '@/lib/cabinet/model/numbers'
import { isRecord, own } from '@/lib/cabinet/model/ownKeys'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'

export const LIGHT_BRIGHTNESS_MAX = 2
export const LIGHT_BRIGHTNESS_STEP = 0.05
export const LIGHT_KELVIN_MIN = 2700
export const LIGHT_KELVIN_MAX = 6500
export const LIGHT_KELVIN_STEP = 100

const USUAL_BRIGHTNESS = 1

export const normBrightness = (value: unknown): number | null =>
  isNum(value) ? snapTo(clamp(value, 0, LIGHT_BRIGHTNESS_MAX), LIGHT_BRIGHTNESS_STEP) : null

export const normKelvin = (value: unknown): number | null =>
  isNum(value) ? snapTo(clamp(value, LIGHT_KELVIN_MIN, LIGHT_KELVIN_MAX), LIGHT_KELVIN_STEP) : null

const lightOf = (type: unknown) => (own(PART_TYPES, type) ? PART_TYPES[type].light : undefined)

export const isLightPart = (type: unknown) => lightOf(type) !== undefined
export const isAimablePart = (type: unknown) => lightOf(type)?.kind === 'spot'
export const isLightFurniture = isLampFurniture

/** How many heads of a type are aimed one by one. */
export const headCount = (type: unknown): number =>
  isAimablePart(type) ? Math.max(1, Math.floor(lightOf(type)?.heads ?? 1)) : 0

/** The largest tilt of a head from straight down, in degrees. */
export function spotMaxTilt(type: unknown): number {
  if (!isAimablePart(type)) return 0
  return type === 'minidown' ? 35 : 75
}

/** An aim in whole degrees within the type's reach; null points straight down. */
export function normAim(type: unknown, aim: unknown): SpotAim | null {
  if (!isAimablePart(type) || !isRecord(aim) || !isNum(aim.tilt) || !isNum(aim.azim)) return null
  const tilt = Math.round(clamp(aim.tilt, 0, spotMaxTilt(type)))
  if (tilt === 0) return null
  return { tilt, azim: ((Math.round(aim.azim) % 360) + 360) % 360 }
}

type Aimed = Pick<LayoutPart, 'type' | 'aim' | 'aims'>

/** One entry per head, null for straight down. */
export function partAims({ type, aim, aims }: Aimed): (SpotAim | null)[] {
  const heads = headCount(type)
  return Array.from({ length: heads }, (_, head) => {
    const own = heads === 1 ? aim : Array.isArray(aims) ? aims[head] : null
    return own ? { ...own } : null
  })
}

/** Stores one aim per head; a part without any aimed head stores none. */
export function writeAims(part: LayoutPart, aims: readonly (SpotAim | null)[]) {
  delete part.aim
  delete part.aims
  const heads = headCount(part.type)
  const [first] = aims
  if (heads === 1 && first) part.aim = first
  if (heads > 1 && aims.some(Boolean)) {
    part.aims = Array.from({ length: heads }, (_, head) => aims[head] ?? null)
  }
}

/** The direction of a head in the part's own frame. */
export function aimDirLocal(part: Aimed, head = 0): Triple {
  const aim = partAims(part)[head]
  if (!aim) return [0, -1, 0]
  const tilt = radians(aim.tilt)
  const azim = radians(aim.azim)
  return [Math.sin(tilt) * Math.sin(azim), -Math.cos(tilt), Math.sin(tilt) * Math.cos(azim)]
}

/** The direction of a head in the cabinet. */
export function aimDirCab(part: Aimed & { rot?: number }, head = 0): Triple {
  const [x, y, z] = aimDirLocal(part, head)
  const cos = Math.cos(radians(part.rot ?? 0))
  const sin = Math.sin(radians(part.rot ?? 0))
  return [x * cos - z * sin, y, x * sin + z * cos]
}

/** Changes light settings; a refused change leaves all of them alone. */
export function applyLightPatch(target: LightFields, patch: unknown): Verdict {
  if (!isRecord(patch)) return '設定格式不對'
  const brightness = normBrightness(patch.brightness)
  const kelvin = normKelvin(patch.kelvin)
  if (patch.brightness !== undefined && brightness === null) return '亮度必須是數字'
  if (patch.kelvin !== undefined && patch.kelvin !== null && kelvin === null) {
    return '色溫必須是數字或 null'
  }
  if (brightness === USUAL_BRIGHTNESS) delete target.brightness
  else if (brightness !== null) target.brightness = brightness
  if (patch.kelvin === null) delete target.kelvin
  else if (kelvin !== null) target.kelvin = kelvin
  return true
}

/** Copies the valid light settings of a stored record. */
export function readLightFields(
  target: LightFields,
  raw: { brightness?: unknown; kelvin?: unknown },
) {
  const brightness = normBrightness(raw.brightness)
  const kelvin = normKelvin(raw.kelvin)
  if (brightness !== null && brightness !== USUAL_BRIGHTNESS) target.brightness = brightness
  if (kelvin !== null) target.kelvin = kelvin
}

/** An item's light settings, with defaults filled in. */
export function lightSettings(item: LightFields & { type?: unknown }) {
  const aims = isAimablePart(item.type) ? partAims(item as Aimed) : []
  return {
    brightness: isNum(item.brightness) ? item.brightness : USUAL_BRIGHTNESS,
    kelvin: isNum(item.kelvin) ? item.kelvin : null,
    aim: aims[0] ?? null,
    ...(aims.length > 1 && { aims }),
  }
}
