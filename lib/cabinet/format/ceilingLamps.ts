import { array, enumKey, number, record, requireValue } from '@/lib/cabinet/format/checks'
import { own, type Fields } from '@/lib/cabinet/model/ownKeys'
import { LAMP_TYPES } from '@/lib/cabinet/model/surfaces'

export type LampTypeId = keyof typeof LAMP_TYPES

interface FloorPoint {
  x: number
  z: number
}

export interface LampConfig {
  brightness: number
  /** Null for the lamp's own colour. */
  kelvin: number | null
  /** Whether the member placed the lamp; otherwise its position is chosen automatically. */
  manual: boolean
  pos: readonly FloorPoint[] | null
  aim: readonly (FloorPoint & { y: number })[] | null
  /** In a loft only: the storey, 0 or 1. */
  deck?: number
}

export interface LampInstance {
  id: string
  type: LampTypeId
  config: LampConfig
}

const MAX_CEILING_LAMPS = 8

const LAMP_ID = /^l[0-9a-f]{31}$/

const INVALID = '天花板燈資料不合法，原資料未變更'

export const emptyLampConfig = (): LampConfig => ({
  brightness: 1,
  kelvin: null,
  manual: false,
  pos: null,
  aim: null,
})

function points(value: unknown, count: number, axes: readonly string[]) {
  array(value, count)
  requireValue(value.length === count)
  for (const point of value) {
    record(point, axes)
    for (const axis of axes) number(point[axis], -Infinity, Infinity)
  }
}

/** Checks a lamp's settings and fills in the defaults. */
export function readLampConfig(type: LampTypeId, settings: unknown): LampConfig {
  record(settings, [], ['brightness', 'kelvin', 'manual', 'pos', 'aim', 'deck'])
  const config: Fields = { ...emptyLampConfig(), ...settings }
  const { manual, pos, aim, deck } = config
  number(config.brightness, 0, 2)
  if (config.kelvin !== null) number(config.kelvin, 2700, 6500, 1)
  requireValue(typeof manual === 'boolean')
  if (manual) points(pos, type === 'pendant' || type === 'ceiling' ? 1 : 2, ['x', 'z'])
  else requireValue(pos === null && aim === null && deck === undefined)
  if (aim !== null) {
    requireValue(type === 'track' || type === 'recessed')
    points(aim, 2, ['x', 'y', 'z'])
  }
  requireValue(deck === undefined || deck === 0 || deck === 1)
  return JSON.parse(JSON.stringify(config)) as LampConfig
}

/** Checks a list of lamps. Returns new records with complete settings. */
export function validateLampInstances(list: unknown): LampInstance[] {
  const ids = new Set<string>()
  try {
    array(list, MAX_CEILING_LAMPS)
    return list.map((lamp) => {
      record(lamp, ['id', 'type', 'config'])
      const { id, type } = lamp
      requireValue(typeof id === 'string' && LAMP_ID.test(id) && !ids.has(id))
      ids.add(id)
      enumKey(type, Object.keys(LAMP_TYPES))
      return {
        id,
        type: type as LampTypeId,
        config: readLampConfig(type as LampTypeId, lamp.config),
      }
    })
  } catch {
    throw new Error(INVALID)
  }
}

/** Returns a room's lamps. Older rooms have no list of lamps, but a single one of type `lampId`. */
export const migrateLampInstances = (
  list: unknown,
  lampId: unknown,
  lampConfigs: Fields,
): LampInstance[] =>
  validateLampInstances(
    list ?? [
      {
        id: 'l0000000000000000000000000000001',
        type: lampId,
        config: (own(lampConfigs, lampId) && lampConfigs[lampId]) || {},
      },
    ],
  )

/** Only for the designer page: React Native has no global `crypto`. */
export function newLampInstanceId(): string {
  const bytes = Array.from(crypto.getRandomValues(new Uint8Array(16)))
  const digits = bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')
  return `l${digits.slice(0, 31)}`
}
