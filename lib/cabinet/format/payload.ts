import {
  emptyLampConfig,
  type LampConfig,
  type LampInstance,
  type LampTypeId,
} from '@/lib/cabinet/format/ceilingLamps'
import { requireValue } from '@/lib/cabinet/format/checks'
import type {
  LayoutCabinet,
  LayoutFurniture,
  LayoutPart,
  WallPatch,
} from '@/lib/cabinet/model/layout'
import { isRecord } from '@/lib/cabinet/model/ownKeys'
import type { RoomSpec } from '@/lib/cabinet/model/roomPresets'

/**
 * The format in which page, device and cloud exchange a room. Item ids are shortened, and default
 * values are left out: each room has exactly one valid payload. Payloads are immutable.
 */
export interface B1Payload {
  readonly schemaVersion: 1 | 2
  readonly codec: 'B1'
  readonly layout: B1Layout
  readonly environment: B1Environment
}

type Sparse<T, Always extends keyof T> = Readonly<Pick<T, Always> & Partial<T>>

type B1Part = Sparse<LayoutPart, 'id' | 'type' | 'x' | 'z'>
type B1Cabinet = Sparse<
  Omit<LayoutCabinet, 'parts'>,
  'id' | 'type' | 'wall' | 'col' | 'shelves'
> & { readonly parts: readonly B1Part[] }

export interface B1Layout {
  readonly curtain?: true
  readonly room?: RoomSpec
  readonly cabinets: readonly B1Cabinet[]
  readonly furniture: readonly LayoutFurniture[]
  readonly patches?: readonly WallPatch[]
}

interface WallFinish {
  material: string
  color: string
}

/** How a room looks, apart from what stands in it. */
export interface RoomLook {
  floorId: string
  curtainColor: string
  lampId: LampTypeId
  hour: number
  weather: string
  walls: Record<string, WallFinish>
  /** Settings per lamp type. A room without `lampInstances` has one lamp, of the type `lampId`. */
  lampConfigs: Record<LampTypeId, LampConfig>
  lampInstances?: LampInstance[]
}

export type B1Environment = Readonly<
  Partial<Omit<RoomLook, 'walls' | 'lampConfigs' | 'lampInstances'>>
> & {
  readonly walls?: Readonly<Record<string, Partial<WallFinish>>>
  readonly lampConfigs?: Readonly<Partial<Record<LampTypeId, Partial<LampConfig>>>>
  readonly lampInstances?: readonly (Omit<LampInstance, 'config'> & {
    readonly config: Partial<LampConfig>
  })[]
}

const LIGHT = { brightness: 1, kelvin: null }

/** The default values, which a payload leaves out. */
export const DEFAULTS = {
  cabinet: { row: 0, finish: 'white', open: false, ...LIGHT },
  part: { surface: 0, rot: 0, ...LIGHT },
  furniture: { rot: 0, level: 0, ...LIGHT },
  wall: { material: 'latex', color: 'warm' },
  environment: {
    floorId: 'oak',
    curtainColor: 'linen',
    lampId: 'track',
    hour: 6.5,
    weather: 'clear',
  },
  lamp: emptyLampConfig(),
} as const

/** Deep equality, regardless of the order of keys. */
export function same(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (Array.isArray(a) || Array.isArray(b)) {
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((value, i) => same(value, b[i]))
    )
  }
  if (!isRecord(a) || !isRecord(b)) return false
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length &&
    names.every((name) => Object.hasOwn(b, name) && same(a[name], b[name]))
  )
}

/** Returns the record without the fields that have their default value. */
export const omit = (value: object, defaults: object): Record<string, unknown> =>
  Object.fromEntries(
    Object.entries(value).filter(
      ([name, entry]) => !Object.hasOwn(defaults, name) || !same(entry, defaults[name as never]),
    ),
  )

/** Throws if a field has its default value: payloads must leave those out. */
export function requireSparse(value: object, defaults: object) {
  requireValue(Object.keys(omit(value, defaults)).length === Object.keys(value).length)
}
