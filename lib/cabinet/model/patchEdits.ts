/*
 * Changes, reorders and removes the patches on a room's walls. Each function finds the patch by id
 * and answers with it or with a reason, and nothing on the patch is altered until all checks have
 * passed. In updatePatch the new look is settled first, then joined with the new place,
 * normalised, tested against the walls and finally written into the same patch object. The order
 * of the layout's list decides which patch lies over another.
 */
import { enterRoom } from '@/lib/cabinet/model/currentRoom'
import { isAssetId } from '@/lib/cabinet/model/furniturePlacement'
import {
  refuse,
  type CabinetLayout,
  type Outcome,
  type PatchFields,
  type WallPatch,
} from '@/lib/cabinet/model/layout'
import { isRecord, own, type Fields } from '@/lib/cabinet/model/ownKeys'
import {
  canPlacePatch,
  getPatch,
  isPatchFit,
  normPatch,
  patchesOf,
} from '@/lib/cabinet/model/patches'
import { WALL_COLORS, WALL_MATERIALS } from '@/lib/cabinet/model/surfaces'

type PatchOutcome = Outcome<{ patch: WallPatch }>

const MISSING = '找不到牆面區塊'

/**
 * A patch has either an image with a fit or a material with a colour. All four keys are cleared
 * before a new look is written.
 */
const LOOK = ['asset', 'fit', 'material', 'color'] as const
/**
 * The wall is not among them: a patch can't change to another wall by an edit.
 */
const PLACE = ['x', 'y', 'w', 'h'] as const

/**
 * Null counts as given, so a null colour is refused, whereas a null x falls back to the old value
 * further down.
 */
const given = (changes: Fields, key: string) => changes[key] !== undefined

/** The patch's look after some changes, or the reason why they are refused. */
function changedLook(patch: WallPatch, changes: Fields): Fields | string {
  // An image wins over a material or colour passed in the same call. Its fit is not checked here;
  // normPatch turns an unknown one into 'cover'.
  if (given(changes, 'asset')) {
    if (!isAssetId(changes.asset)) return '圖片無效'
    return { asset: changes.asset, fit: changes.fit ?? patch.fit }
  }
  if (given(changes, 'material') || given(changes, 'color')) {
    // On an image patch the value that was not given stays undefined, and normPatch fills in its
    // default.
    const { material = patch.material, color = patch.color } = changes
    if (given(changes, 'material') && !own(WALL_MATERIALS, material)) return '未知的牆面材質'
    if (given(changes, 'color') && !own(WALL_COLORS, color)) return '未知的牆面顏色'
    return { material, color }
  }
  if (!given(changes, 'fit')) {
    const { asset, fit, material, color } = patch
    return { asset, fit, material, color }
  }
  if (patch.asset === undefined) return '只有圖片區塊有填法'
  return isPatchFit(changes.fit) ? { asset: patch.asset, fit: changes.fit } : '未知的填法'
}

/** Moves, resizes or repaints a patch; `restore` puts back values that were valid before. */
export function updatePatch(
  layout: CabinetLayout,
  id: unknown,
  changes: unknown = {},
  { restore = false }: { restore?: boolean } = {},
): PatchOutcome {
  const patch = getPatch(layout, id)
  if (!patch) return refuse(MISSING)
  if (!isRecord(changes)) return refuse('格式不對')
  enterRoom(layout)
  const look = changedLook(patch, changes)
  if (typeof look === 'string') return refuse(look)
  const place = Object.fromEntries(PLACE.map((key) => [key, changes[key] ?? patch[key]]))
  const moved = PLACE.some((key) => place[key] !== patch[key])
  // A mere repaint must not shift the edges, so they move to the grid only if the place really
  // changed and is not being restored.
  const fields: PatchFields | null = normPatch(
    { wall: patch.wall, ...place, ...look },
    { keepGrid: !moved || restore },
  )
  if (!fields) return refuse('位置無效')
  const verdict = canPlacePatch(layout, fields)
  if (verdict !== true) return refuse(verdict)
  // Object.assign removes nothing, so without this an old image would survive beside a new colour.
  // The object itself stays, and with it its id and its position in the list.
  for (const key of LOOK) delete patch[key]
  Object.assign(patch, fields)
  return { ok: true, patch }
}

/** Lays a patch over or under all others. */
export function reorderPatch(layout: CabinetLayout, id: unknown, position: unknown): PatchOutcome {
  const patch = getPatch(layout, id)
  if (!patch) return refuse(MISSING)
  if (position !== 'top' && position !== 'bottom') return refuse('只能移到最上或最下')
  const others = patchesOf(layout).filter((other) => other !== patch)
  // Later in the list means further on top.
  layout.patches = position === 'top' ? [...others, patch] : [patch, ...others]
  return { ok: true, patch }
}

export function removePatch(layout: CabinetLayout, id: unknown): PatchOutcome {
  const patch = getPatch(layout, id)
  if (!patch) return refuse(MISSING)
  layout.patches = patchesOf(layout).filter((other) => other !== patch)
  return { ok: true, patch }
}
