/*
 * Packs a complete room into its sparse payload, the reverse of the expansion. Layout and look are
 * packed separately: ids are shortened, and values equal to their defaults are dropped, as are
 * tables left empty by this. The packing functions check only what they need to do their work. The
 * result then goes through `validateB1()`, which applies the full rules, so a room with an unknown
 * field or a misplaced item still fails there.
 */
import { validateB1 } from '@/lib/cabinet/format/b1'
import { validateLampInstances } from '@/lib/cabinet/format/ceilingLamps'
import { array, record, requireValue } from '@/lib/cabinet/format/checks'
import { packId } from '@/lib/cabinet/format/compactIds'
import { DEFAULTS, omit, type B1Payload, type RoomLook } from '@/lib/cabinet/format/payload'
import { SYNC_V1 } from '@/lib/cabinet/format/vocabulary'
import { inRoom, WALL_IDS } from '@/lib/cabinet/model/currentRoom'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { isRecord, type Fields } from '@/lib/cabinet/model/ownKeys'

function packItem(item: unknown, defaults: object): Fields {
  requireValue(isRecord(item))
  return omit({ ...item, id: packId(item.id) }, defaults)
}

/**
 * `on` holds another part's id, so it must be shortened in the same way, or it would no longer
 * match its host.
 */
function packPart(part: unknown): Fields {
  const packed = packItem(part, DEFAULTS.part)
  return 'on' in packed ? { ...packed, on: packId(packed.on) } : packed
}

function packCabinet(cabinet: unknown): Fields {
  const packed = packItem(cabinet, DEFAULTS.cabinet)
  array(packed.parts)
  return { ...packed, parts: packed.parts.map(packPart) }
}

function packLayout(layout: unknown): Fields {
  // `walls` is accepted but not packed, because the walls follow from the room when the payload is
  // opened.
  record(layout, ['version', 'curtain', 'cabinets', 'furniture'], ['walls', 'room', 'patches'])
  const { version, curtain, room, cabinets, furniture, patches = [] } = layout
  requireValue(version === 4 && typeof curtain === 'boolean')
  array(cabinets)
  array(furniture)
  array(patches)
  // An absent field stands for no curtain, no room choice or no patches. `cabinets` and
  // `furniture` stay even when empty, since a payload requires them.
  return {
    ...(curtain && { curtain }),
    ...(room !== undefined && { room }),
    cabinets: cabinets.map(packCabinet),
    furniture: furniture.map((item) => packItem(item, DEFAULTS.furniture)),
    ...(patches.length > 0 && { patches: patches.map((patch) => packItem(patch, DEFAULTS.wall)) }),
  }
}

/** Returns `{ [name]: table }` without default values, or `{}` if the table has only defaults. */
function sparse(name: string, table: unknown, keys: readonly string[], defaults: object): Fields {
  if (table === undefined) return {}
  record(table, [], keys)
  const entries = Object.entries(table).map(([key, entry]) => {
    requireValue(isRecord(entry))
    return [key, omit(entry, defaults)] as const
  })
  // With one wall in default finish and one in another colour, only the second remains, holding
  // just its `color`. Empty entries must go because the payload rules refuse them.
  const unusual = entries.filter(([, entry]) => Object.keys(entry).length > 0)
  return unusual.length > 0 ? { [name]: Object.fromEntries(unusual) } : {}
}

function packLook(environment: unknown, wallIds: readonly string[]): Fields {
  requireValue(isRecord(environment))
  const { walls, lampConfigs, lampInstances, ...rest } = environment
  // An empty `lampInstances` is kept: it means no lamps, while a missing list means one lamp of
  // the type `lampId`.
  return {
    ...omit(rest, DEFAULTS.environment),
    ...sparse('walls', walls, wallIds, DEFAULTS.wall),
    ...sparse('lampConfigs', lampConfigs, SYNC_V1.lampIds, DEFAULTS.lamp),
    ...(lampInstances !== undefined && {
      lampInstances: validateLampInstances(lampInstances).map(({ config, ...lamp }) => ({
        ...lamp,
        config: omit(config, DEFAULTS.lamp),
      })),
    }),
  }
}

/** Packs a room of the layout model into a payload. Throws if the room is not valid. */
export function encodeB1(room: {
  layout: CabinetLayout
  environment: Partial<RoomLook>
  schemaVersion?: number
}): B1Payload {
  record(room, ['layout', 'environment'], ['schemaVersion'])
  const { schemaVersion = 1 } = room
  requireValue(schemaVersion === 1 || schemaVersion === 2, 'unsupported_layout')
  const layout = packLayout(room.layout)
  // The ids are copied while the room is current, for use after the callback has ended.
  const wallIds = inRoom(layout.room, () => [...WALL_IDS])
  const environment = packLook(room.environment, wallIds)
  return validateB1({
    schemaVersion: 'lampInstances' in environment ? 2 : 1,
    codec: 'B1',
    layout,
    environment,
  })
}
