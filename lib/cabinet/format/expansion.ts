/*
 * Turns a sparse payload into the complete room that the layout model uses, and tests whether the
 * model accepts its layout unchanged. `expand()` restores long ids and default values, for the
 * layout and the look separately. `requirePlaceable()` then takes the expanded layout through the
 * model's reader and writer. The rules for single fields must have passed before, as the expansion
 * copies values without checking most of them.
 */
import {
  emptyLampConfig,
  validateLampInstances,
  type LampConfig,
  type LampTypeId,
} from '@/lib/cabinet/format/ceilingLamps'
import { requireValue } from '@/lib/cabinet/format/checks'
import { unpackId } from '@/lib/cabinet/format/compactIds'
import {
  DEFAULTS,
  same,
  type B1Environment,
  type B1Layout,
  type B1Payload,
  type RoomLook,
} from '@/lib/cabinet/format/payload'
import { SYNC_V1 } from '@/lib/cabinet/format/vocabulary'
import { layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import type { CabinetLayout, LayoutWall } from '@/lib/cabinet/model/layout'
import { deserialize, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'

type Walls = Record<string, LayoutWall>

/** A room as the layout model holds it, with its look. */
export interface FurnishedRoom {
  layout: CabinetLayout
  environment: RoomLook
}

/**
 * Defaults stand before each spread, so that the payload's values win, and ids after it, so that
 * the long form replaces the short one. Furniture on a wall gets no `rot`.
 */
const expandLayout = (layout: B1Layout, walls: Walls): CabinetLayout => ({
  version: 4,
  curtain: layout.curtain ?? false,
  walls,
  ...(layout.room && { room: layout.room }),
  cabinets: layout.cabinets.map((cabinet) => ({
    row: 0,
    finish: 'white',
    ...cabinet,
    id: unpackId(cabinet.id),
    parts: cabinet.parts.map((part) => ({
      surface: 0,
      rot: 0,
      ...part,
      id: unpackId(part.id),
      ...(part.on !== undefined && { on: unpackId(part.on) }),
    })),
  })),
  furniture: layout.furniture.map((item) => ({
    ...(item.wall === undefined && { rot: 0 }),
    ...item,
    id: unpackId(item.id),
  })),
  ...(layout.patches && {
    patches: layout.patches.map((patch) => ({
      ...DEFAULTS.wall,
      ...patch,
      id: unpackId(patch.id),
    })),
  }),
})

/**
 * Each of the given walls gets a finish, even if the payload names none: an entry with only a
 * `color` keeps the default `material`. Without a list of lamps, `lampInstances` is present but
 * undefined.
 */
const expandLook = (environment: B1Environment, walls: Walls): RoomLook => ({
  ...DEFAULTS.environment,
  ...environment,
  walls: Object.fromEntries(
    Object.keys(walls).map((wall) => [wall, { ...DEFAULTS.wall, ...environment.walls?.[wall] }]),
  ),
  lampConfigs: Object.fromEntries(
    SYNC_V1.lampIds.map((lamp) => [
      lamp,
      { ...emptyLampConfig(), ...environment.lampConfigs?.[lamp] },
    ]),
  ) as Record<LampTypeId, LampConfig>,
  lampInstances: environment.lampInstances && validateLampInstances(environment.lampInstances),
})

/** Returns the payload's room, with the default values that the layout model doesn't leave out. */
export const expand = (payload: B1Payload, walls: Walls): FurnishedRoom => ({
  layout: expandLayout(payload.layout, walls),
  environment: expandLook(payload.environment, walls),
})

/** Refuses a layout with misplaced items: it must be the same after the model has read it. */
export function requirePlaceable(layout: CabinetLayout) {
  const stats: ReadStats = {}
  const placed = deserialize(layout, stats, layoutBlocked(layout.curtain))
  // Both counters must be exactly 0, so one that the reader left unset would also refuse the
  // layout.
  requireValue(stats.dropped === 0 && stats.legacySkipped === 0)
  // Finds changes that the counters don't show. The order of keys doesn't matter to `same()`.
  requireValue(same(serialize(placed), layout))
}
