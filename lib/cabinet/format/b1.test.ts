import { editAtRandom, randomFrom } from '@/lib/cabinet/fixture/randomEdits'
import { createEmptyB1, decodeB1, parseB1, stringifyB1, validateB1 } from '@/lib/cabinet/format/b1'
import type { CabinetFormatError } from '@/lib/cabinet/format/checks'
import { packId, unpackId } from '@/lib/cabinet/format/compactIds'
import { encodeB1 } from '@/lib/cabinet/format/packing'
import { enterRoom, enterRoomSpec, roomDef } from '@/lib/cabinet/model/currentRoom'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import { configureStableIds } from '@/lib/cabinet/model/itemIds'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { dimChoices, ROOM_TYPE_IDS } from '@/lib/cabinet/model/roomPresets'

let issued = 0
beforeAll(() => configureStableIds((kind) => kind + (++issued).toString(16).padStart(31, '0')))
beforeEach(() => enterRoomSpec({ type: 'mini' }))
afterEach(() => expect(roomDef().spec.type).toBe('mini'))
afterAll(() => configureStableIds(null))

test.each([
  ['c0000000000000000000000000000000', 'cAAAAAAAAAAAAAAAAAAAAA'],
  ['pfffffffffffffffffffffffffffffff', 'pP____________________'],
  ['c0123456789abcdef0123456789abcde', 'cAEjRWeJq83vASNFZ4mrze'],
])('%s is sent as %s', (id, compact) => {
  expect(packId(id)).toBe(compact)
  expect(unpackId(compact)).toBe(id)
})

/** Removes items that show a picture. Pictures never leave the device: encodeB1() refuses them. */
const withoutPictures = (layout: CabinetLayout): CabinetLayout => ({
  ...layout,
  cabinets: layout.cabinets.map((cabinet) => ({
    ...cabinet,
    parts: cabinet.parts.filter(({ asset }) => !asset),
  })),
  furniture: layout.furniture.filter(({ asset }) => !asset),
})

test.each(ROOM_TYPE_IDS)('a room %s is the same after encoding and decoding', (type) => {
  const random = randomFrom(ROOM_TYPE_IDS.indexOf(type) + 100)
  const [w, d, h] = (['w', 'd', 'h'] as const).map((key) => random.pick(dimChoices(type, key)))
  const layout = createEmptyLayout(layoutBlocked(true), true, { type, w, d, h })
  let items = 0
  for (let round = 0; round < 12; round++) {
    enterRoom(layout)
    for (let i = 0; i < 40; i++) editAtRandom(layout, random)
    enterRoomSpec({ type: 'mini' })
    const written = serialize(layout)
    const sent = withoutPictures(written)
    if (JSON.stringify(written).includes('"asset"')) {
      expect(() => encodeB1({ layout: written, environment: {} })).toThrow('invalid_layout')
    }
    const payload = parseB1(stringifyB1(encodeB1({ layout: sent, environment: {} })))
    const arrived = decodeB1(payload)
    expect(arrived.layout).toEqual(sent)
    expect(encodeB1(arrived)).toEqual(payload)
    items += sent.furniture.length + sent.cabinets.flatMap(({ parts }) => parts).length
  }
  expect(items).toBeGreaterThan(5)
})

test('the look of a room is the same after encoding and decoding', () => {
  const { layout } = decodeB1(createEmptyB1())
  const environment = {
    floorId: 'oak',
    hour: 18.25,
    weather: 'rain',
    walls: {
      front: { material: 'latex', color: 'sage' },
      left: { material: 'latex', color: 'warm' },
    },
    lampInstances: [
      {
        id: `l${'a'.repeat(31)}`,
        type: 'pendant' as const,
        config: { brightness: 1.5, kelvin: null, manual: true, pos: [{ x: 0, z: 2 }], aim: null },
      },
    ],
  }
  const payload = encodeB1({ layout, environment })
  expect(payload.schemaVersion).toBe(2)
  expect(payload.environment).toMatchObject({ hour: 18.25, walls: { front: { color: 'sage' } } })
  expect(payload.environment).not.toHaveProperty('floorId')
  expect(payload.environment.walls).not.toHaveProperty('left')
  expect(decodeB1(payload).environment).toMatchObject(environment)
})

const id = (kind: string, number: number) => `${kind}A${String(number).padStart(20, '0')}`
const cabinet = (number: number, more: object = {}) => ({
  id: id('c', number),
  type: 'cube',
  wall: 'back',
  col: number,
  shelves: [],
  parts: [],
  ...more,
})
const part = (number: number, more: object = {}) => ({
  id: id('p', number),
  type: 'plate',
  x: 0.2,
  z: 0.2,
  ...more,
})
const holding = (...parts: object[]) => [cabinet(1, { parts })]
const lamp = { id: id('f', 1), type: 'tablelamp', x: -1, z: 2 }
const desk = { id: id('f', 2), type: 'desk', x: -1, z: 2 }
const patch = { id: id('w', 1), wall: 'back', x: 0, y: 1, w: 1, h: 1 }

const payload = (layout: object, environment: object = {}, more: object = {}) => ({
  schemaVersion: 'lampInstances' in environment ? 2 : 1,
  codec: 'B1',
  layout: { cabinets: [], furniture: [], ...layout },
  environment,
  ...more,
})

/** The error code with which a payload is refused; undefined for a valid one. */
function faultOf(value: unknown): string | undefined {
  try {
    expect(validateB1(value)).toBe(value)
  } catch (error) {
    return (error as CabinetFormatError).code
  }
}

const ROOM = { type: 'standard', w: 5, d: 4, h: 2.5 }
const PENDANT = { manual: true, pos: [{ x: 0, z: 2 }] }

test.each<[string, object]>([
  ['an empty room', createEmptyB1()],
  ['an empty room with lamps', createEmptyB1(2)],
  [
    'a cabinet on the floor and one above',
    payload({ cabinets: [cabinet(1), cabinet(2, { row: 5 })] }),
  ],
  ['a stack', payload({ cabinets: holding(part(1), part(2, { on: id('p', 1) })) })],
  ['a lamp that is listed after its desk', payload({ furniture: [desk, lamp] })],
  ['a painted wall', payload({ patches: [{ ...patch, color: 'navy' }] })],
  ['a resized room', payload({ room: ROOM })],
  ['a room at its default size', payload({ room: { type: 'hall', w: 5.5, d: 7, h: 2.8 } })],
  ['lamp settings', payload({}, { lampConfigs: { pendant: PENDANT } })],
])('takes %s', (_name, value) => {
  expect(faultOf(value)).toBeUndefined()
})

test.each<[string, unknown]>([
  ['no payload', null],
  ['an unknown key, even in a newer version', payload({}, {}, { schemaVersion: 3, more: 1 })],
  ['a list of lamps in version 1', payload({}, { lampInstances: [] }, { schemaVersion: 1 })],
  ['`curtain: false`, which must be left out', payload({ curtain: false })],
  ['an empty list of patches', payload({ patches: [] })],
  ['the default row', payload({ cabinets: [cabinet(1, { row: 0 })] })],
  ['the default finish', payload({ cabinets: [cabinet(1, { finish: 'white' })] })],
  ['the default hour', payload({}, { hour: 6.5 })],
  ['default lamp settings', payload({}, { lampConfigs: { pendant: { brightness: 1 } } })],
  ['the default room', payload({ room: { ...ROOM, w: 4.8 } })],
  ['a room size between two steps', payload({ room: { ...ROOM, w: 5.1 } })],
  ['a size for a fixed room', payload({ room: { type: 'loft', w: 4.2, d: 5, h: 4.6 } })],
  ['a cabinet that is too high for the wall', payload({ cabinets: [cabinet(1, { row: 5.5 })] })],
  ['a cabinet off the grid', payload({ cabinets: [cabinet(1, { row: 0.25 })] })],
  ['a cabinet on an unknown wall', payload({ cabinets: [cabinet(1, { wall: 'toString' })] })],
  ['unsorted shelves', payload({ cabinets: [cabinet(1, { shelves: [3, 2] })] })],
  ['a repeated shelf', payload({ cabinets: [cabinet(1, { shelves: [2, 2] })] })],
  ['two cabinets with the same id', payload({ cabinets: [cabinet(1), cabinet(1, { col: 3 })] })],
  ['overlapping cabinets', payload({ cabinets: [cabinet(1), cabinet(2, { col: 1.5 })] })],
  ['a part on a missing shelf', payload({ cabinets: holding(part(1, { surface: 5 })) })],
  ['a photo standee', payload({ cabinets: holding(part(1, { type: 'standee' })) })],
  [
    'a loop of stacked parts',
    payload({ cabinets: holding(part(1, { on: id('p', 2) }), part(2, { on: id('p', 1) })) }),
  ],
  [
    'a part beside its host',
    payload({ cabinets: holding(part(1), part(2, { on: id('p', 1), x: 0.35 })) }),
  ],
  ['a lamp that is listed before its desk', payload({ furniture: [lamp, desk] })],
  ['a rotated wall item', payload({ furniture: [{ ...patch, type: 'art_a', rot: 15 }] })],
  ['an upper floor in a room without one', payload({ furniture: [{ ...desk, level: 1 }] })],
  ['paint over a window', payload({ patches: [{ ...patch, wall: 'front' }] })],
  [
    'a lamp in the wall',
    payload({}, { lampConfigs: { pendant: { ...PENDANT, pos: [{ x: 0, z: 0 }] } } }),
  ],
  ['a manual lamp without a position', payload({}, { lampConfigs: { pendant: { manual: true } } })],
  ['129 cabinets', payload({ cabinets: Array.from({ length: 129 }, (_, i) => cabinet(i)) })],
])('refuses %s', (_name, value) => {
  expect(faultOf(value)).toBe('invalid_layout')
})

test('a newer format and a room with too many items have their own error codes', () => {
  expect(faultOf(payload({}, {}, { schemaVersion: 3 }))).toBe('unsupported_layout')
  const full = (cabinets: number) =>
    payload({
      cabinets: Array.from({ length: cabinets }, (_, c) =>
        cabinet(c, { col: 0, parts: Array.from({ length: 128 }, (_, p) => part(c * 128 + p)) }),
      ),
    })
  expect(faultOf(full(16))).toBe('invalid_layout')
  expect(faultOf(full(17))).toBe('capacity_exceeded')
  expect(() => createEmptyB1(3 as 2)).toThrow('Unsupported cabinet schema')
})
