/*
 * Validates wall patches, snaps them to a grid and appends them to a layout. In addPatch the raw
 * fields are merged, normPatch turns them into a complete patch or null, canPlacePatch judges that
 * result, and an id is assigned after everything has passed. Wall sizes, roof and openings come
 * from shared state about the current room, so enterRoom has to run before a wall is looked up.
 */
import { hasRoof, wallTopOver } from '@/lib/cabinet/model/ceilings'
import { enterRoom, isWallId, PATCH_OPENINGS, wallSpan } from '@/lib/cabinet/model/currentRoom'
import { isAssetId } from '@/lib/cabinet/model/furniturePlacement'
import { nextId } from '@/lib/cabinet/model/itemIds'
import {
  refuse,
  type CabinetLayout,
  type Outcome,
  type PatchFields,
  type Verdict,
  type WallPatch,
} from '@/lib/cabinet/model/layout'
import { isNum, overlap, r4 } from '@/lib/cabinet/model/numbers'
import { isRecord, own, type Fields } from '@/lib/cabinet/model/ownKeys'
import {
  DEFAULT_WALL,
  DEFAULT_WALL_MATERIAL,
  WALL_COLORS,
  WALL_MATERIALS,
} from '@/lib/cabinet/model/surfaces'

export const PATCH_MIN = 0.1
export const PATCH_SNAP = 0.01
export const PATCH_MAX_COUNT = 60
export const PATCH_FITS = ['cover', 'stretch'] as const

export type PatchFit = (typeof PATCH_FITS)[number]

export const isPatchFit = (value: unknown): value is PatchFit =>
  PATCH_FITS.some((fit) => fit === value)

export const patchesOf = (layout: CabinetLayout): WallPatch[] => layout.patches ?? []

export const getPatch = (layout: CabinetLayout, id: unknown): WallPatch | null =>
  patchesOf(layout).find((patch) => patch.id === id) ?? null

/**
 * Counts whole grid steps. For example 0.126 is 12.6 steps, which rounds to 13, and snap turns
 * that back into 0.13.
 */
const steps = (value: number) => Math.round(r4(value) / PATCH_SNAP)
const snap = (value: number) => r4(steps(value) * PATCH_SNAP)
/**
 * The tolerance is needed because 0.07 / 0.01 gives 7.000000000000001 in floating point.
 */
const onGrid = (value: number) => Math.abs(r4(value) / PATCH_SNAP - steps(value)) < 1e-6

/**
 * Snaps a patch's edges to the grid and gives it a valid look; null if its position is invalid.
 * `keepGrid` keeps a centre and size that are on the grid, so that stored patches don't change.
 */
export function normPatch(raw: unknown, { keepGrid = true } = {}): PatchFields | null {
  if (!isRecord(raw) || !isWallId(raw.wall)) return null
  const { wall, x, y, w, h, asset, fit, material, color } = raw
  if (!isNum(x) || !isNum(y) || !isNum(w) || !isNum(h)) return null
  // `x` is the centre of the patch but `y` is its bottom edge, so only `x` is split by half the
  // width.
  const left = snap(x - w / 2)
  const right = snap(x + w / 2)
  const bottom = snap(y)
  const top = snap(y + h)
  // A width with an odd number of steps has its edges between grid lines: x 0.4 and w 0.25 give
  // 0.275 and 0.525. Snapping those edges would move or resize the patch, so values already on the
  // grid are kept.
  const across =
    keepGrid && onGrid(x) && onGrid(w)
      ? { x: snap(x), w: snap(w) }
      : { x: r4((left + right) / 2), w: r4(right - left) }
  const up =
    keepGrid && onGrid(y) && onGrid(h)
      ? { y: snap(y), h: snap(h) }
      : { y: bottom, h: r4(top - bottom) }
  const place = { wall, x: across.x, y: up.y, w: across.w, h: up.h }
  // A patch has either an asset with a fit or a material with a colour. A known asset wins, and
  // its material and colour are dropped.
  if (isAssetId(asset)) return { ...place, asset, fit: isPatchFit(fit) ? fit : 'cover' }
  return {
    ...place,
    material: own(WALL_MATERIALS, material) ? material : DEFAULT_WALL_MATERIAL,
    color: own(WALL_COLORS, color) ? color : DEFAULT_WALL,
  }
}

/** Whether a patch lies on its wall, under the roof and beside windows and doors. */
export function canPlacePatch(layout: CabinetLayout, patch: PatchFields | null): Verdict {
  enterRoom(layout)
  if (!patch || !isWallId(patch.wall)) return '未知的牆面'
  const { wall, x, y, w, h } = patch
  if (!isNum(x) || !isNum(y) || !isNum(w) || !isNum(h)) return '位置無效'
  if (w < PATCH_MIN - 1e-6 || h < PATCH_MIN - 1e-6) {
    return `區塊至少 ${Math.round(PATCH_MIN * 100)} 公分`
  }
  const left = x - w / 2
  const right = x + w / 2
  const { halfW, height } = wallSpan(wall)
  const across = left >= -halfW - 1e-6 && right <= halfW + 1e-6
  if (!across || y < -1e-6 || y + h > height + 1e-6) return '超出牆面範圍'
  if (hasRoof() && y + h > wallTopOver(wall, left, right) + 1e-6) return '會超出斜屋頂'
  // Only openings are tested here, not other patches, so patches may overlap.
  const opening = PATCH_OPENINGS[wall]?.find(
    ({ x0, x1, y0, y1 }) => overlap(left, right, x0, x1) && overlap(y, y + h, y0, y1),
  )
  // A refusal is a non-empty string and therefore truthy, so callers must compare the verdict with
  // `true`.
  return opening ? `不能蓋到${opening.label}` : true
}

/** Adds a patch on top of the others; `load` marks one that is read back from storage. */
export function addPatch(
  layout: CabinetLayout,
  wall: unknown,
  base: Fields,
  overrides: Fields = {},
  { load = false }: { load?: boolean } = {},
  keptId?: string,
): Outcome<{ patch: WallPatch }> {
  enterRoom(layout)
  const patches = (layout.patches ??= [])
  if (patches.length >= PATCH_MAX_COUNT) return refuse(`牆面區塊最多 ${PATCH_MAX_COUNT} 個`)
  if (!isWallId(wall)) return refuse('未知的牆面')
  // `wall` is spread last, so neither `base` nor `overrides` can replace the wall that was checked
  // above.
  const fields = normPatch({ ...base, ...overrides, wall }, { keepGrid: load })
  if (!fields) return refuse('位置無效')
  const verdict = canPlacePatch(layout, fields)
  if (verdict !== true) return refuse(verdict)
  const patch = { id: keptId ?? nextId(layout, 'w'), ...fields }
  patches.push(patch)
  return { ok: true, patch }
}
