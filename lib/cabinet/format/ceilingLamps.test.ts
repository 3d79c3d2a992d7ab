/*
 * Tests how lists of ceiling lamps are completed, refused and migrated. The cases build their
 * lists with `lamp()` and look at either the returned records or the one error message that covers
 * all refusals.
 */
import {
  emptyLampConfig,
  migrateLampInstances,
  newLampInstanceId,
  validateLampInstances,
} from '@/lib/cabinet/format/ceilingLamps'

/**
 * Shared by the lamps from `lamp()`, so joining two of its lists gives the repeated id that one
 * case needs.
 */
const id = newLampInstanceId()
const point = { x: 0, z: 1 }
/**
 * Valid as an aim, but not as a position, which may have only `x` and `z`.
 */
const aim = { x: 0, y: 0, z: 1 }
const lamp = (type: string, config: unknown) => [{ id, type, config }]
const INVALID = '天花板燈資料不合法，原資料未變更'

test('missing lamp settings get their defaults', () => {
  expect(validateLampInstances([])).toEqual([])
  expect(validateLampInstances(lamp('linear', { kelvin: 2750 }))).toEqual(
    lamp('linear', { ...emptyLampConfig(), kelvin: 2750 }),
  )
  // A `track` lamp needs exactly two positions and two aims, and `deck` is accepted only with
  // `manual`.
  const hung = { manual: true, pos: [point, point], aim: [aim, aim], deck: 1 }
  expect(validateLampInstances(lamp('track', hung))[0]?.config).toMatchObject(hung)
})

// The nine lamps also share an id, but the length is checked first. `constructor` fails because
// only the table's own keys count as types.
test.each([
  ['nine lamps', Array.from({ length: 9 }, () => lamp('track', {})[0])],
  ['a repeated id', [...lamp('track', {}), ...lamp('linear', {})]],
  ['an id in upper case', [{ id: id.toUpperCase(), type: 'track', config: {} }]],
  ['an unknown type', lamp('constructor', {})],
  ['no settings', [{ id, type: 'track' }]],
  ['two positions for one pendant', lamp('pendant', { manual: true, pos: [point, point] })],
  ['a position with a height', lamp('pendant', { manual: true, pos: [aim] })],
  ['a position without `manual`', lamp('pendant', { pos: [point] })],
  ['an aimed ceiling lamp', lamp('ceiling', { manual: true, pos: [point], aim: [aim, aim] })],
  ['a storey without `manual`', lamp('track', { deck: 0 })],
  ['too high a brightness', lamp('track', { brightness: 2.01 })],
  ['a fractional colour temperature', lamp('track', { kelvin: 2700.5 })],
])('refuses %s', (_name, list) => {
  expect(() => validateLampInstances(list)).toThrow(INVALID)
})

test('a room without a list of lamps has one lamp, of its stored type', () => {
  const settings = { track: { brightness: 0.5 } }
  expect(migrateLampInstances(undefined, 'track', settings)).toMatchObject([
    { id: `l${'1'.padStart(31, '0')}`, type: 'track', config: { brightness: 0.5, manual: false } },
  ])
  expect(migrateLampInstances(undefined, 'linear', settings)).toMatchObject([{ type: 'linear' }])
  // An empty list means no lamps, and isn't replaced by the single lamp of older rooms.
  expect(migrateLampInstances([], 'track', settings)).toEqual([])
  expect(() => migrateLampInstances(undefined, 'spot', settings)).toThrow(INVALID)
})
