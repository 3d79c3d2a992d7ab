import type { CabinetLayout, LayoutWall } from '@/lib/cabinet/model/layout'
import { isRecord } from '@/lib/cabinet/model/ownKeys'
import { buildRoom, type RoomDef } from '@/lib/cabinet/model/roomGeometry'
import type { RoomOpening } from '@/lib/cabinet/model/roomOpenings'
import { roomSpec, specKey, type RoomSpec } from '@/lib/cabinet/model/roomPresets'
import {
  deriveRules,
  spanOf,
  type PatchOpening,
  type RoomRules,
  type WallSpan,
} from '@/lib/cabinet/model/roomRules'
import type { RoomWall } from '@/lib/cabinet/model/roomWalls'

/**
 * The model works in one room at a time. Rules and edits of a layout enter its room first; geometry
 * such as furnitureBox() uses the current one. A side task in another room runs within `inRoom`.
 */
interface RoomState extends RoomRules {
  def: RoomDef
}

export type WallFrame = RoomWall

// Live tables of the current room: refilled in place whenever the room changes.

/** Has no prototype, so that ids such as "constructor" find nothing. */
export const WALLS = Object.create(null) as { front: WallFrame; [id: string]: WallFrame }
export const WALL_IDS: string[] = []
export const ROOM_BOX = { xL: 0, xR: 0, depth: 0, height: 0 }
export const PATCH_OPENINGS: Record<string, PatchOpening[]> = {}

function refill<T>(table: Record<string, T>, entries: Record<string, T>) {
  for (const key of Object.keys(table)) delete table[key]
  Object.assign(table, entries)
}

function install(def: RoomDef): RoomState {
  refill(WALLS, Object.fromEntries(def.walls.map((wall) => [wall.id, wall])))
  WALL_IDS.splice(0, WALL_IDS.length, ...def.walls.map(({ id }) => id))
  const { xL, xR, z1: depth } = def.bbox
  Object.assign(ROOM_BOX, { xL, xR, depth, height: def.height })
  const rules = deriveRules(def)
  refill(PATCH_OPENINGS, rules.patchOps)
  return { def, ...rules }
}

let current = install(buildRoom())

function enter(key: string, choice: unknown): RoomDef {
  if (current.def.key !== key) current = install(buildRoom(choice))
  return current.def
}

/** Cached room keys. Room records are replaced, never changed, so their keys stay valid. */
const keys = new WeakMap<object, string>()

/** Makes a layout's room the current one. A layout without a room has the default one. */
export function enterRoom({ room }: { room?: unknown }): RoomDef {
  if (!isRecord(room)) return enter(specKey(), null)
  let key = keys.get(room)
  if (key === undefined) {
    key = specKey(roomSpec(room))
    keys.set(room, key)
  }
  return enter(key, room)
}

/** Makes a room choice the current room. An invalid choice means the default room. */
export function enterRoomSpec(spec?: unknown): RoomDef {
  const choice = roomSpec(spec)
  return enter(specKey(choice), choice)
}

/** Runs a function in another room. Restores the previous room afterwards, even after an error. */
export function inRoom<T>(spec: unknown, work: () => T): T {
  const { spec: before } = current.def
  enterRoomSpec(spec)
  try {
    return work()
  } finally {
    enterRoomSpec(before)
  }
}

// The designer page imports these names. The app uses the names above, because ESLint and the React
// Compiler would take functions called "use…" for hooks.
export { enterRoom as useRoom, enterRoomSpec as useRoomSpec }

export const roomDef = (): RoomDef => current.def

/** The current room's rules themselves, for the model's own use. */
export const currentRules = (): Readonly<RoomRules> => current

/** A copy of the current room's rules, for callers that show them. */
export function roomRules(): Omit<RoomRules, 'patchOps'> {
  const { def, patchOps, ...rules } = current
  return JSON.parse(JSON.stringify(rules)) as typeof rules
}

export const isWallId = (id: unknown): id is string => typeof id === 'string' && id in WALLS

/** The frame of a wall. An unknown id means the front wall. */
export const frameOf = (wall: unknown): WallFrame =>
  (typeof wall === 'string' ? WALLS[wall] : undefined) ?? WALLS.front

export const cabWall = (cabinet?: { wall?: unknown } | null): string => frameOf(cabinet?.wall).id

export const wallOpenings = (wall: string): RoomOpening[] =>
  current.def.openings.filter((opening) => opening.wall === wall)

/** A layout's room choice with valid sizes, without entering the room. */
export const layoutRoomSpec = (layout: { room?: unknown }): RoomSpec =>
  roomSpec(layout.room) ?? roomSpec()

export const wallBase = (wall: unknown) => frameOf(wall).origin.y

export const wallLevel = (wall: unknown) => frameOf(wall).level ?? null

/** The storey of a camera that faces a wall: 1 for walls on the mezzanine, otherwise 0. */
export const camLvl = (wall: unknown): 0 | 1 =>
  isWallId(wall) && WALLS[wall]?.level === 'up' ? 1 : 0

const NO_SPACE: LayoutWall = { cols: 0, rows: 0, blocked: [] }

/** The layout's record of a wall, after entering its room. */
export function wallOf(layout: CabinetLayout, wall: unknown = 'front'): LayoutWall {
  enterRoom(layout)
  return layout.walls[frameOf(wall).id] ?? NO_SPACE
}

/** A copy of the extent of the room as seen from a wall. */
export function wallSpan(wall: unknown): WallSpan {
  const frame = frameOf(wall)
  return { ...(current.spans[frame.id] ?? spanOf(current.def, frame)) }
}
