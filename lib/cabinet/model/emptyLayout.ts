import { currentRules, enterRoomSpec, roomDef, WALLS } from '@/lib/cabinet/model/currentRoom'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { isRecord } from '@/lib/cabinet/model/ownKeys'
import { isDefaultSpec } from '@/lib/cabinet/model/roomPresets'
import { WINDOW_BLOCKED } from '@/lib/cabinet/model/standardRoom'
import type { BlockedCell } from '@/lib/cabinet/model/wallBlocks'

export type BlockedMap = Record<string, BlockedCell[]>

/** Blocked cells per wall; a bare list stands for the front wall. */
export type BlockedInput = Readonly<Record<string, readonly BlockedCell[]>> | readonly BlockedCell[]

/**
 * The maps made by layoutBlocked(), with their curtain state. It is kept outside the maps, so that
 * copies and stored layouts don't contain it.
 */
const curtainStates = new WeakMap<object, boolean>()

const copies = (blocks: unknown): BlockedCell[] =>
  Array.isArray(blocks) ? blocks.map((block: BlockedCell) => ({ ...block })) : []

/** The default room's window cells for a curtain state. */
export const windowBlocked = (curtain: unknown = true): BlockedCell[] =>
  copies(curtain === false ? WINDOW_BLOCKED.slice(0, 1) : WINDOW_BLOCKED)

/**
 * Returns a record that stands for the window cells of any room in which it is used. Don't copy it:
 * a copy only lists the default room's cells.
 */
export function layoutBlocked(curtain: unknown = true): BlockedMap {
  const map = { front: windowBlocked(curtain) }
  curtainStates.set(map, curtain !== false)
  return map
}

/** The curtain state and blocked cells of a stored layout. */
export function blockedForRaw(raw: unknown, fallback: unknown = true) {
  const stored = isRecord(raw) ? raw.curtain : undefined
  const curtain = typeof stored === 'boolean' ? stored : fallback !== false
  return { curtain, blocked: layoutBlocked(curtain) }
}

function listsOf(blocked: BlockedInput): Readonly<Record<string, unknown>> {
  if (Array.isArray(blocked)) return { front: blocked }
  if (!isRecord(blocked)) return {}
  const curtain = curtainStates.get(blocked)
  if (curtain === undefined) return blocked
  return curtain ? currentRules().winBlocksOn : currentRules().winBlocksOff
}

/** One list per wall of the current room: what the room blocks itself, then the given cells. */
export function normBlocked(blocked: BlockedInput = []): BlockedMap {
  const lists = listsOf(blocked)
  return Object.fromEntries(
    Object.entries(currentRules().fixedBlocks).map(([wall, fixed]) => [
      wall,
      [...copies(fixed), ...copies(lists[wall])],
    ]),
  )
}

const sameCells = (a: BlockedCell, b: BlockedCell) =>
  a.c0 === b.c0 && a.c1 === b.c1 && a.r0 === b.r0 && a.r1 === b.r1

/** Whether the blocked cells include all cells that a curtain blocks; false if it blocks none. */
function coversCurtain(blocked: BlockedMap): boolean {
  const strips = Object.entries(currentRules().curtainBlocks).flatMap(([wall, blocks]) =>
    blocks.map((block) => ({ wall, block })),
  )
  return (
    strips.length > 0 &&
    strips.every(({ wall, block }) => blocked[wall]?.some((cell) => sameCells(cell, block)))
  )
}

/** Creates a layout without items. A given `room` becomes the current one; null is the default. */
export function createEmptyLayout(
  blocked: BlockedInput = [],
  curtain?: unknown,
  room?: unknown,
): CabinetLayout {
  if (room !== undefined) enterRoomSpec(room)
  const lists = normBlocked(blocked)
  const { spec } = roomDef()
  return {
    version: 4,
    curtain: curtain === undefined || curtain === null ? coversCurtain(lists) : curtain !== false,
    walls: Object.fromEntries(
      Object.values(WALLS).map(({ id, cols, rows }) => [
        id,
        { cols, rows, blocked: lists[id] ?? [] },
      ]),
    ),
    cabinets: [],
    furniture: [],
    patches: [],
    ...(!isDefaultSpec(spec) && { room: { ...spec } }),
  }
}
