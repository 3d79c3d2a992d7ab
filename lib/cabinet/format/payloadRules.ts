/*
 * Holds the rules for the contents of a payload: room choice, cabinets with their parts,
 * furniture, wall patches and look. Each check throws at the first fault and changes nothing but
 * the set of ids in the context. Besides valid ranges, the rules enforce a single way to write
 * each value: defaults and empty tables are refused, and numbers must lie on their grid.
 * `checkRoomChoice()` needs no context, but the other exported checks must run while the payload's
 * room is current, because they use its walls and `ROOM_BOX`.
 */
import {
  readLampConfig,
  validateLampInstances,
  type LampTypeId,
} from '@/lib/cabinet/format/ceilingLamps'
import { array, enumKey, lookup, number, record, requireValue } from '@/lib/cabinet/format/checks'
import { isCompactId } from '@/lib/cabinet/format/compactIds'
import { DEFAULTS, requireSparse, same } from '@/lib/cabinet/format/payload'
import { SYNC_V1 } from '@/lib/cabinet/format/vocabulary'
import { ROOM_BOX } from '@/lib/cabinet/model/currentRoom'
import type { LayoutWall } from '@/lib/cabinet/model/layout'
import { r4 } from '@/lib/cabinet/model/numbers'
import { isRecord, type Fields } from '@/lib/cabinet/model/ownKeys'
import { pointInRoom } from '@/lib/cabinet/model/walkArea'

/**
 * A total over all cabinets; a single one may have at most 128 parts.
 */
const MAX_PARTS = 2048
const MAX_PATCHES = 60

/** The current room's walls, whether it is a loft, and the item ids found so far. */
interface RuleContext {
  walls: Readonly<Record<string, LayoutWall>>
  loft: boolean
  /**
   * Filled during the checks, so each payload needs a new context.
   */
  ids: Set<string>
}

export function checkRoomChoice(room: unknown) {
  requireValue(isRecord(room))
  const { adjustable, dimensions } = lookup(room.type, SYNC_V1.rooms)
  // A room of fixed size may not state its dimensions.
  if (!adjustable) return record(room, ['type'])
  record(room, ['type', 'w', 'd', 'h'])
  const sizes = [room.w, room.d, room.h]
  for (const [i, axis] of (['w', 'd', 'h'] as const).entries()) {
    const size = sizes[i]
    const usual = dimensions[i] ?? 0
    const [least, most] = SYNC_V1.adjustableRoomRanges[axis]
    number(size, least, most)
    // Steps count from the usual size, not from the least one. The size is rebuilt from whole
    // steps and must match exactly, so a value between two steps fails.
    const steps = Math.round((size - usual) / SYNC_V1.roomStep)
    requireValue(r4(usual + steps * SYNC_V1.roomStep) === size)
  }
  // A `standard` room of the usual size may not be written out, since each room has only one valid
  // payload.
  requireValue(room.type !== 'standard' || !same(sizes, dimensions))
}

function claimId(id: unknown, kind: string, { ids }: RuleContext) {
  requireValue(isCompactId(id, kind) && !ids.has(id))
  ids.add(id)
}

/**
 * The range starts at 15 because 0 is the default and is left out, and ends at 345 because 360
 * would repeat 0. So 90 passes, and 100 fails.
 */
function checkTurn(item: Fields, rotates: boolean) {
  if (!('rot' in item)) return
  requireValue(rotates)
  number(item.rot, 15, 345, 1)
  requireValue(item.rot % 15 === 0)
}

/**
 * The scale of 20 means steps of 0.05: 0.85 passes, but 0.83 would round to 0.85 and is refused.
 * Colour temperatures go in hundreds, so 2750 fails here, although ceiling lamps accept it.
 */
function checkLight(item: Fields, light: boolean) {
  requireValue(light || !('brightness' in item || 'kelvin' in item))
  if ('brightness' in item) number(item.brightness, 0, 2, 20)
  if ('kelvin' in item) {
    number(item.kelvin, 2700, 6500, 1)
    requireValue(item.kelvin % 100 === 0)
  }
}

function checkAim(aim: unknown, maxTilt: number) {
  record(aim, ['tilt', 'azim'])
  // An aim with no tilt is refused.
  number(aim.tilt, 1, maxTilt, 1)
  number(aim.azim, 0, 359, 1)
}

/**
 * Returns the part with its narrowed type, for `checkStacks()`.
 */
function checkPart(part: unknown, shelves: readonly unknown[], context: RuleContext) {
  record(
    part,
    ['id', 'type', 'x', 'z'],
    ['surface', 'rot', 'on', 'brightness', 'kelvin', 'aim', 'aims'],
  )
  requireSparse(part, DEFAULTS.part)
  claimId(part.id, 'p', context)
  const rules = lookup(part.type, SYNC_V1.parts)
  number(part.x, -2, 2, 10_000)
  number(part.z, -2, 2, 10_000)
  // Surface 0 is the default and so never gets here; it needs no entry in `shelves`.
  requireValue(!('surface' in part) || shelves.includes(part.surface))
  checkTurn(part, rules.rotates)
  // Only the form of `on` is checked here. Its host may come later in the list, so `checkStacks()`
  // looks for it once all parts are read.
  requireValue(!('on' in part) || (isCompactId(part.on, 'p') && !rules.topMount))
  checkLight(part, rules.light)
  if ('aim' in part) {
    requireValue(rules.heads === 1)
    checkAim(part.aim, rules.maxTilt)
  }
  if ('aims' in part) {
    array(part.aims, rules.heads)
    // There is one entry per head, with null for a head without an aim of its own. For three
    // heads, one aim and two nulls pass, but three nulls must be left out.
    requireValue(rules.heads > 1 && part.aims.length === rules.heads)
    const aimed = part.aims.filter((aim) => aim !== null)
    requireValue(aimed.length > 0)
    for (const aim of aimed) checkAim(aim, rules.maxTilt)
  }
  return part
}

/** Follows every stack down to its lowest part, to find missing hosts and loops. */
function checkStacks(parts: readonly Fields[]) {
  const byId = new Map(parts.map((part) => [part.id, part]))
  for (const part of parts) {
    let current = part
    // Without a loop, a stack has fewer links than there are parts. If two parts stand on each
    // other, steps 0 and 1 pass and step 2 fails, since 2 is not below 2.
    for (let steps = 0; 'on' in current; steps++) {
      const host = byId.get(current.on)
      // Surfaces are compared as stored. If both are left out, undefined equals undefined, which
      // is right as both mean 0.
      requireValue(host && host !== current && host.surface === part.surface)
      requireValue(lookup(host.type, SYNC_V1.parts).host && steps < parts.length)
      current = host
    }
  }
}

/** Checks a cabinet and returns how many parts it has. */
function checkCabinet(cabinet: unknown, context: RuleContext): number {
  record(
    cabinet,
    ['id', 'type', 'wall', 'col', 'shelves', 'parts'],
    ['row', 'finish', 'open', 'brightness', 'kelvin'],
  )
  requireSparse(cabinet, DEFAULTS.cabinet)
  claimId(cabinet.id, 'c', context)
  const { grid, shelves } = lookup(cabinet.type, SYNC_V1.cabinets)
  const wall = lookup(cabinet.wall, context.walls)
  // Positions go in halves, and the upper bound keeps the cabinet within the wall: a width of 2 on
  // 10 columns allows 0 to 8. If the cabinet is wider than the wall, the bound is negative and no
  // column passes.
  number(cabinet.col, 0, wall.cols - grid[0], 2)
  // A missing row is checked as 0, so a cabinet that is too tall fails even without the field.
  number('row' in cabinet ? cabinet.row : 0, 0, wall.rows - grid[1], 2)
  if ('finish' in cabinet) enumKey(cabinet.finish, SYNC_V1.finishes)
  requireValue(!('open' in cabinet) || cabinet.open === true)
  checkLight(cabinet, true)

  const [lowest, highest] = shelves
  array(cabinet.shelves, highest - lowest + 1)
  // Levels must be whole and strictly ascending. With levels 1 to 4 allowed, `[1, 3]` passes,
  // while `[3, 1]` and `[2, 2]` fail because the second must be at least 4 or 3. This leaves one
  // order for each set of shelves.
  let below = lowest - 1
  for (const level of cabinet.shelves) {
    number(level, below + 1, highest, 1)
    below = level
  }

  array(cabinet.parts, 128)
  const levels = cabinet.shelves
  // The parts are all checked before any stack is followed, so ids are unique by then and types
  // are known.
  checkStacks(cabinet.parts.map((part) => checkPart(part, levels, context)))
  return cabinet.parts.length
}

export function checkCabinets(cabinets: readonly unknown[], context: RuleContext) {
  let parts = 0
  for (const cabinet of cabinets) {
    parts += checkCabinet(cabinet, context)
    // Tested after each cabinet, so an oversized payload is refused before the rest is read.
    requireValue(parts <= MAX_PARTS, 'capacity_exceeded')
  }
}

export function checkFurniture(item: unknown, context: RuleContext) {
  requireValue(isRecord(item))
  const { kind, rotates, light } = lookup(item.type, SYNC_V1.furniture)
  // Furniture on a wall has neither turn, storey nor light, so those fields are refused as unknown
  // keys.
  if (kind === 'wall') {
    record(item, ['id', 'type', 'wall', 'x', 'y'])
    claimId(item.id, 'f', context)
    // Called only to throw if the room has no such wall.
    lookup(item.wall, context.walls)
    number(item.x, -4, 4, 100)
    number(item.y, 0, ROOM_BOX.height, 100)
    return
  }
  record(item, ['id', 'type', 'x', 'z'], ['rot', 'level', 'brightness', 'kelvin'])
  requireSparse(item, DEFAULTS.furniture)
  claimId(item.id, 'f', context)
  number(item.x, ROOM_BOX.xL, ROOM_BOX.xR, 100)
  number(item.z, 0, ROOM_BOX.depth, 100)
  checkTurn(item, rotates)
  // Storey 0 is the default and left out, which leaves 1 as the only value, and only in a loft.
  requireValue(!('level' in item) || (item.level === 1 && context.loft))
  checkLight(item, light)
}

function checkWallFinish(finish: Fields) {
  requireSparse(finish, DEFAULTS.wall)
  if ('material' in finish) enumKey(finish.material, SYNC_V1.wallMaterials)
  if ('color' in finish) enumKey(finish.color, SYNC_V1.wallColors)
}

export function checkPatches(patches: unknown, context: RuleContext) {
  array(patches, MAX_PATCHES)
  // A room without patches must leave out the list.
  requireValue(patches.length > 0)
  for (const patch of patches) {
    record(patch, ['id', 'wall', 'x', 'y', 'w', 'h'], ['material', 'color'])
    claimId(patch.id, 'w', context)
    lookup(patch.wall, context.walls)
    // `x` goes in steps of 0.005, the other measures in steps of 0.01.
    number(patch.x, -4, 4, 200)
    number(patch.y, 0, ROOM_BOX.height, 100)
    number(patch.w, 0.1, 7.2, 100)
    number(patch.h, 0.1, ROOM_BOX.height, 100)
    checkWallFinish(patch)
  }
}

function checkLamp(type: LampTypeId, settings: object, { loft }: RuleContext) {
  const { pos, aim, deck } = readLampConfig(type, settings)
  // Checks the original settings, because the config returned above already contains the defaults.
  // The lines below need that config, with its form already verified.
  requireSparse(settings, DEFAULTS.lamp)
  for (const { x, z } of pos ?? []) {
    number(x, ROOM_BOX.xL, ROOM_BOX.xR)
    number(z, 0, ROOM_BOX.depth)
    requireValue(pointInRoom(x, z, 0.099999))
  }
  for (const { x, y, z } of aim ?? []) {
    number(x, ROOM_BOX.xL, ROOM_BOX.xR)
    number(y, 0, ROOM_BOX.height)
    number(z, 0, ROOM_BOX.depth)
  }
  requireValue(deck === undefined || loft)
}

function checkLampInstances(list: unknown, context: RuleContext) {
  try {
    validateLampInstances(list)
  } catch {
    // Replaces the plain error of `validateLampInstances()` with a `CabinetFormatError`, like the
    // other refusals.
    requireValue(false)
  }
  // Goes through the list as given: the validated copy has complete settings, which the check for
  // defaults would refuse.
  for (const { type, config } of list as { type: LampTypeId; config: object }[]) {
    checkLamp(type, config, context)
  }
}

export function checkEnvironment(environment: unknown, context: RuleContext) {
  record(
    environment,
    [],
    [...Object.keys(DEFAULTS.environment), 'walls', 'lampConfigs', 'lampInstances'],
  )
  requireSparse(environment, DEFAULTS.environment)
  if ('lampInstances' in environment) checkLampInstances(environment.lampInstances, context)
  if ('floorId' in environment) enumKey(environment.floorId, SYNC_V1.floorIds)
  if ('curtainColor' in environment) enumKey(environment.curtainColor, SYNC_V1.curtainColors)
  if ('lampId' in environment) enumKey(environment.lampId, SYNC_V1.lampIds)
  if ('weather' in environment) enumKey(environment.weather, SYNC_V1.weatherIds)
  // Quarter hours: 6.75 passes and 6.8 doesn't.
  if ('hour' in environment) number(environment.hour, 0, 24, 4)
  if ('walls' in environment) {
    // Only walls of the current room may have an entry.
    for (const finish of entriesOf(environment.walls, Object.keys(context.walls))) {
      record(finish[1], [], ['material', 'color'])
      checkWallFinish(finish[1])
    }
  }
  if ('lampConfigs' in environment) {
    for (const [type, settings] of entriesOf(environment.lampConfigs, SYNC_V1.lampIds)) {
      checkLamp(type as LampTypeId, settings, context)
    }
  }
}

/** Returns a table's entries. Throws if the table or one of its entries is empty. */
function entriesOf(table: unknown, names: readonly string[]): [string, object][] {
  record(table, [], names)
  const entries = Object.entries(table)
  // Empty tables and entries say the same as absent ones, so they must be left out.
  requireValue(entries.length > 0)
  return entries.map(([name, entry]) => {
    requireValue(typeof entry === 'object' && entry !== null && Object.keys(entry).length > 0)
    return [name, entry]
  })
}
