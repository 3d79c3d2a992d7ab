import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { enterRoomSpec, isWallId } from '@/lib/cabinet/model/currentRoom'
import { createEmptyLayout, type BlockedInput } from '@/lib/cabinet/model/emptyLayout'
import { placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import { IdCounter, type IdPrefix } from '@/lib/cabinet/model/itemIds'
import type { CabinetLayout, LayoutCabinet } from '@/lib/cabinet/model/layout'
import {
  headCount,
  isLightFurniture,
  isLightPart,
  normAim,
  readLightFields,
  writeAims,
} from '@/lib/cabinet/model/lights'
import { isNum } from '@/lib/cabinet/model/numbers'
import { isRecord, own, type Fields } from '@/lib/cabinet/model/ownKeys'
import { placePart } from '@/lib/cabinet/model/partPlacement'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'
import { addPatch } from '@/lib/cabinet/model/patches'
import { roomSpec } from '@/lib/cabinet/model/roomPresets'
import { placeShelf } from '@/lib/cabinet/model/shelves'
import { attachStacked, type StoredPart } from '@/lib/cabinet/model/storedStacks'

/** How many items were left out when a layout was read. */
export interface ReadStats {
  dropped?: number
  /** Items of `legacyFurniture` that were left out. */
  legacySkipped?: number
}

export interface ReadOptions {
  /** The curtain state of layouts that store none. */
  curtain?: unknown
  /** The furniture that belongs to a layout older than version 4. */
  legacyFurniture?: unknown
}

/**
 * 1: all cabinets on the front wall, shelf levels in double steps, parts without z and rotation.
 * 2: the current parts. 3: cabinets on every wall. 4: rooms, furniture and patches.
 */
type Version = 1 | 2 | 3 | 4

function versionOf({ version }: Fields): Version {
  if (version === undefined || version === null || version === 1) return 1
  if (!isNum(version) || version < 3) return 2
  return version < 4 ? 3 : 4
}

const RENAMED = { riser2: 'step2', riser3: 'step3', pedestal: 'block' } as const

const doubled = (value: unknown) => (isNum(value) ? value * 2 : value)

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])

function parse(input: unknown): unknown {
  if (typeof input !== 'string') return input
  try {
    return JSON.parse(input)
  } catch {
    return null
  }
}

/** Ids of cabinets and parts are any short text, others a lowercase letter and word characters. */
const SHORT_TEXT = /^[^]{1,32}$/
const WORD = /^[a-z]\w{0,31}$/

/** Keeps each valid stored id once. Items with a missing, invalid or repeated id get a new one. */
function idKeeper(prefix: IdPrefix, form: RegExp) {
  const taken = new Set<string>()
  const counter = new IdCounter(prefix)
  return {
    idFor: (stored: unknown) =>
      typeof stored === 'string' && form.test(stored) && !taken.has(stored)
        ? stored
        : counter.next(),
    take(id: string) {
      taken.add(id)
      counter.count(id)
    },
  }
}

class Reader {
  dropped = 0
  legacySkipped = 0
  private readonly cabinetIds = idKeeper('c', SHORT_TEXT)
  private readonly partIds = idKeeper('p', SHORT_TEXT)

  constructor(
    private readonly layout: CabinetLayout,
    private readonly version: Version,
  ) {}

  cabinet(raw: unknown) {
    if (!isRecord(raw)) return this.drop()
    const placed = this.version >= 3 && raw.wall !== undefined
    if (placed && !isWallId(raw.wall)) return this.drop()
    const result = placeCabinet(
      this.layout,
      raw.type,
      raw.col,
      raw.row,
      raw.finish,
      false,
      placed ? raw.wall : 'front',
      this.cabinetIds.idFor(raw.id),
    )
    if (!result.ok) return this.drop()
    const { cabinet } = result
    this.cabinetIds.take(cabinet.id)
    if (raw.open === true) cabinet.open = true
    readLightFields(cabinet, raw)
    for (const level of listOf(raw.shelves)) {
      const stored = this.version === 1 ? doubled(level) : level
      if (!placeShelf(this.layout, cabinet.id, stored).ok) this.drop()
    }
    const parts = listOf(raw.parts).map((part) => this.part(cabinet, part))
    attachStacked(
      cabinet,
      parts.filter((part) => part !== null),
    )
  }

  private part(cabinet: LayoutCabinet, raw: unknown): StoredPart | null {
    const result = isRecord(raw) ? this.placeStored(cabinet, raw) : null
    if (!isRecord(raw) || !result?.ok) {
      this.drop()
      return null
    }
    const { part } = result
    this.partIds.take(part.id)
    if (isLightPart(part.type)) readLightFields(part, raw)
    const aims = Array.isArray(raw.aims) && headCount(part.type) > 1 ? listOf(raw.aims) : null
    writeAims(
      part,
      Array.from({ length: headCount(part.type) }, (_, head) =>
        normAim(part.type, aims ? aims[head] : raw.aim),
      ),
    )
    return { part, rawId: raw.id, on: this.version === 1 ? undefined : raw.on }
  }

  private placeStored(cabinet: LayoutCabinet, raw: Fields) {
    const { type, x } = raw
    const id = this.partIds.idFor(raw.id)
    if (this.version > 1) {
      const rot = raw.rot ?? 0
      return placePart(
        this.layout,
        cabinet.id,
        type,
        raw.surface,
        x,
        raw.z,
        rot,
        null,
        raw,
        true,
        id,
      )
    }
    const current = own(RENAMED, type) ? RENAMED[type] : type
    // Version 1 has no z: its parts stand one centimetre in front of the cabinet's back.
    const depth = own(PART_TYPES, current) ? PART_TYPES[current].d : 0
    const z = CABINET_TYPES[cabinet.type].inner.z0 + 0.01 + depth / 2
    const surface = doubled(raw.surface)
    return placePart(this.layout, cabinet.id, current, surface, x, z, 0, null, null, false, id)
  }

  furniture(list: unknown) {
    const ids = idKeeper('f', WORD)
    for (const raw of listOf(list)) {
      const result =
        isRecord(raw) &&
        placeFurniture(this.layout, raw.type, raw, ids.idFor(this.version === 4 && raw.id))
      if (!result || !result.ok) {
        if (this.version === 4) this.drop()
        else this.legacySkipped++
        continue
      }
      ids.take(result.furniture.id)
      if (isLightFurniture(result.furniture.type)) readLightFields(result.furniture, raw as Fields)
    }
  }

  patches(list: unknown) {
    if (!Array.isArray(list)) return this.drop()
    const ids = idKeeper('w', WORD)
    for (const raw of listOf(list)) {
      const result =
        isRecord(raw) && addPatch(this.layout, raw.wall, raw, {}, { load: true }, ids.idFor(raw.id))
      if (result && result.ok) ids.take(result.patch.id)
      else this.drop()
    }
  }

  private drop() {
    this.dropped++
  }
}

/**
 * Reads a stored layout of any version, as a record or as text. Nothing in it is trusted: every
 * item is placed again, and items that the rules refuse are left out and counted. Afterwards, the
 * layout's room is the current one.
 */
export function deserialize(
  input: unknown,
  stats: ReadStats | null = null,
  blocked: BlockedInput = [],
  options: ReadOptions = {},
): CabinetLayout {
  const parsed = parse(input)
  const raw = isRecord(parsed) ? parsed : null
  const version = raw ? versionOf(raw) : 1
  const room = raw && version === 4 && 'room' in raw ? roomSpec(raw.room) : undefined
  enterRoomSpec(room)
  const curtain = [raw?.curtain, options.curtain].find((value) => typeof value === 'boolean')
  const layout = createEmptyLayout(blocked, curtain)

  const reader = new Reader(layout, version)
  if (room === null) reader.dropped++
  if (raw && Array.isArray(raw.cabinets)) {
    for (const cabinet of raw.cabinets) reader.cabinet(cabinet)
    reader.furniture(version === 4 ? raw.furniture : options.legacyFurniture)
    if (version === 4 && raw.patches !== undefined) reader.patches(raw.patches)
  } else if (input !== undefined && input !== null) {
    reader.dropped++
  }
  if (stats) {
    stats.dropped = reader.dropped
    stats.legacySkipped = reader.legacySkipped
  }
  return layout
}
