import { clamp, r4 } from '@/lib/cabinet/model/numbers'
import type { PresetOpening } from '@/lib/cabinet/model/roomPresets'
import { profileAt, type RoomWall } from '@/lib/cabinet/model/roomWalls'

/** How far a gathered curtain reaches past its opening. */
export const CURTAIN_OUT = { left: 0.45, right: 0.43 } as const

/** Width of the frame around a door. */
export const DOOR_FRAME = 0.07

export interface RoomOpening {
  id: string
  wall: string
  kind: PresetOpening['kind']
  /** Start and end along the wall, from its start corner. */
  t0: number
  t1: number
  /** Start and end along the wall, from its middle. */
  x0: number
  x1: number
  y0: number
  y1: number
  w: number
  curtain: boolean
  /** Where a vertical bar stands, from the wall's middle. */
  mullion?: number
  /** Height of the curtain rod where a roof lowers it. */
  rodY?: number
}

/** Fits an opening into a wall, at least 0.1 m from either end. */
function placeOpening(opening: PresetOpening, len: number) {
  const w = Math.min(opening.w, r4(len - 0.2))
  const start =
    opening.at === 'start'
      ? opening.off
      : opening.at === 'end'
        ? len - opening.off - w
        : (len - w) / 2 + opening.off
  const t = clamp(start, 0.1, len - 0.1 - w)
  const t0 = r4(t)
  return { t0, t1: r4(t0 + w), w: r4(w) }
}

/** An opening cut into its wall, below a ceiling of the given height. */
export function cutOpening(
  opening: PresetOpening,
  wall: RoomWall,
  number: number,
  ceiling: number,
): RoomOpening {
  const half = wall.len / 2
  const { t0, t1, w } = placeOpening(opening, wall.len)
  const curtain = opening.kind === 'window' || opening.kind === 'glass'
  const cut: RoomOpening = {
    id: `o${number}`,
    wall: wall.id,
    kind: opening.kind,
    t0,
    t1,
    x0: r4(t0 - half),
    x1: r4(t1 - half),
    y0: opening.y0,
    y1: Math.min(opening.y1, r4(ceiling - (curtain ? 0.2 : 0.3))),
    w,
    curtain,
  }
  if (opening.mullion !== undefined && w >= 1.2) cut.mullion = r4(cut.x0 + w * opening.mullion)
  if (curtain && wall.top) {
    const left = Math.max(-half, cut.x0 - CURTAIN_OUT.left)
    const right = Math.min(half, cut.x1 + CURTAIN_OUT.right)
    const lowest = Math.min(
      profileAt(wall.top, left),
      profileAt(wall.top, right),
      profileAt(wall.top, (left + right) / 2),
    )
    cut.rodY = r4(lowest - 0.12)
  }
  return cut
}

/** The id of the largest curtained opening; the earlier one of equals. */
export function mainWindowOf(openings: readonly RoomOpening[]): string | null {
  const size = (o: RoomOpening) => o.w * (o.y1 - o.y0)
  const curtained = openings.filter((o) => o.curtain)
  return (
    curtained.reduce<RoomOpening | null>(
      (kept, next) => (!kept || size(next) > size(kept) + 1e-9 ? next : kept),
      null,
    )?.id ?? null
  )
}
