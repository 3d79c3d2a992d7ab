/*
 * Moves a layout into another room by serialising it, swapping the room entry and reading it back,
 * so that the reader decides which items still fit. The items that got lost are found by comparing
 * ids before and after. The room helpers share one current room, so roomChange enters the old room
 * first and goes back to it when the change is refused. After an accepted change the caller gets a
 * new layout, and the old one keeps its items.
 */
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { enterRoom, WALLS } from '@/lib/cabinet/model/currentRoom'
import { layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import { furnitureOf } from '@/lib/cabinet/model/furnitureGeometry'
import { FURNITURE_TYPES } from '@/lib/cabinet/model/furnitureTypes'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { deserialize, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { patchesOf } from '@/lib/cabinet/model/patches'
import { isDefaultSpec, roomSpec } from '@/lib/cabinet/model/roomPresets'

/** An item that doesn't fit into a new room. */
export interface BlockedItem {
  /**
   * 'other' stands for losses that are only known as a number, so such an entry has no id.
   */
  kind: 'cabinet' | 'furniture' | 'patch' | 'other'
  id: string | null
  name: string
  wall: string | null
  wallName: string
}

/**
 * An accepted change can still list blocked items: with `force` these are the ones that were
 * dropped.
 */
export type RoomChange =
  | { ok: true; layout: CabinetLayout; blocked: BlockedItem[] }
  | { ok: false; reason?: string; blocked: BlockedItem[] }

const missingFrom = <T extends { id: string }>(
  kept: readonly { id: string }[],
  items: readonly T[],
) => {
  // This relies on items keeping their ids when they are read back.
  const ids = new Set(kept.map(({ id }) => id))
  return items.filter(({ id }) => !ids.has(id))
}

/** What the old layout has and the new one lost. */
function lostItems(
  before: CabinetLayout,
  after: CabinetLayout,
  wallNames: ReadonlyMap<string, string>,
): BlockedItem[] {
  const nameOf = (wall: string | null) => (wall && wallNames.get(wall)) || ''
  return [
    ...missingFrom(after.cabinets, before.cabinets).map(({ id, type, wall }): BlockedItem => {
      // A cabinet without a wall counts as hanging on the front wall.
      const hung = wall || 'front'
      const { name } = CABINET_TYPES[type]
      return { kind: 'cabinet', id, name, wall: hung, wallName: nameOf(hung) }
    }),
    ...missingFrom(furnitureOf(after), furnitureOf(before)).map((item): BlockedItem => {
      const { kind, name } = FURNITURE_TYPES[item.type]
      const wall = item.wall ?? null
      const floor = item.level === 1 ? '夾層上' : '地板'
      // Wall furniture is located by its wall, and the rest by the floor it stands on.
      const wallName = kind === 'wall' ? nameOf(wall) : floor
      return { kind: 'furniture', id: item.id, name, wall, wallName }
    }),
    ...missingFrom(patchesOf(after), patchesOf(before)).map(({ id, wall }): BlockedItem => ({
      kind: 'patch',
      id,
      name: '牆面區塊',
      wall,
      wallName: nameOf(wall),
    })),
  ]
}

/**
 * Moves a layout into another room, as a new layout. If some items don't fit there, the change is
 * refused, unless `force` drops those items.
 */
export function roomChange(
  layout: CabinetLayout,
  choice: unknown,
  { force = false }: { force?: boolean } = {},
): RoomChange {
  const spec = roomSpec(choice)
  if (!spec) return { ok: false, reason: '未知的房型', blocked: [] }
  enterRoom(layout)
  // The names are copied before the new layout is read, while WALLS still describes the old room.
  // Lost items are reported with their old walls, which the new room may not have.
  const wallNames = new Map(Object.values(WALLS).map(({ id, name }) => [id, name]))
  // The old room is taken out of the record. The default room is written as no entry at all.
  const { room: _left, ...written } = serialize(layout)
  const stats: ReadStats = {}
  const moved = deserialize(
    isDefaultSpec(spec) ? written : { ...written, room: spec },
    stats,
    layoutBlocked(layout.curtain),
  )
  const blocked = lostItems(layout, moved, wallNames)
  // The reader may drop more than the three compared lists show. With 5 dropped and 3 found, one
  // entry for the other 2 is added.
  const others = (stats.dropped ?? 0) - blocked.length
  if (others > 0) {
    blocked.push({ kind: 'other', id: null, name: `其他 ${others} 項`, wall: null, wallName: '' })
  }
  if (blocked.length === 0 || force) return { ok: true, layout: moved, blocked }
  // The layout stays in its old room, so the shared state must describe that room again.
  enterRoom(layout)
  return { ok: false, blocked }
}

/** Names the first few items in one line. */
export function blockedText(blocked: readonly BlockedItem[]): string {
  const names = blocked
    .slice(0, 4)
    .map(({ name, wallName }) => (wallName ? `${wallName}的${name}` : name))
    .join('、')
  // Six items give the first four names followed by the total of 6, while four or fewer are simply
  // listed.
  return blocked.length > 4 ? `${names} 等 ${blocked.length} 項` : names
}
