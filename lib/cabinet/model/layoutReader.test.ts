/*
 * Checks how stored layouts are read back, written out and moved to another room. Raw records go
 * through deserialize(), which places every item again; the tests then compare what was kept,
 * which ids it has and how many items were dropped. A layout built with the placement functions is
 * also sent through serialize() and back. The current room is state shared by the tests: reading a
 * layout or forcing a room change replaces it, so roomDef() is checked next to the layout.
 */
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { roomDef } from '@/lib/cabinet/model/currentRoom'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import { placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import { deserialize, type ReadOptions, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { setPartAim } from '@/lib/cabinet/model/lightEdits'
import { placePart } from '@/lib/cabinet/model/partPlacement'
import { addPatch } from '@/lib/cabinet/model/patches'
import { blockedText, roomChange } from '@/lib/cabinet/model/roomChange'

/**
 * Uses new counters for every call and returns them beside the layout, so a test can compare both
 * at once.
 */
function read(input: unknown, options?: ReadOptions) {
  const stats: ReadStats = {}
  const layout = deserialize(input, stats, layoutBlocked(), options)
  return { layout, ...stats }
}

const big = { id: 'c1', type: 'big', col: 8, row: 0 }
const plate = { id: 'p1', type: 'plate', surface: 0, x: 0.4, z: 0.2 }

// The number is the expected count of dropped items. Null input is no loss, but unreadable text
// counts as one. An unknown room counts as one too, and the default room takes its place.
// `patches: null` counts because only undefined means that there are none. Two bad cabinets and
// two bad pieces of furniture make 4.
test.each([
  ['nothing', null, 0],
  ['invalid JSON', '{', 1],
  ['an empty object', {}, 1],
  ['a list', [], 1],
  ['cabinets that aren’t a list', { version: 4, cabinets: {} }, 1],
  ['an unknown room', { version: 4, room: { type: 'valueOf' }, cabinets: [] }, 1],
  ['a room that isn’t an object', { version: 4, room: 'loft', cabinets: [] }, 1],
  ['the default room', { version: 4, room: { type: 'standard' }, cabinets: [] }, 0],
  ['no room', { version: 4, room: null, cabinets: [] }, 0],
  ['a room in version 3, which has none', { version: 3, room: { type: 'loft' }, cabinets: [] }, 0],
  ['patches that aren’t a list', { version: 4, cabinets: [], patches: null }, 1],
  ['items that aren’t objects', { version: 4, cabinets: [null, 7], furniture: ['x', []] }, 4],
  ['a part that isn’t an object', { version: 4, cabinets: [{ ...big, parts: [null, plate] }] }, 1],
])('reading %s gives a layout in the default room', (_case, input, count) => {
  const { layout, dropped, legacySkipped } = read(input)
  expect({ dropped, legacySkipped }).toEqual({ dropped: count, legacySkipped: 0 })
  expect(layout).toMatchObject({ version: 4, furniture: [], patches: [] })
  expect(layout.room).toBeUndefined()
  expect(roomDef().key).toBe('standard')
})

test('version 1 has shelf levels in double steps and other names for parts', () => {
  const { layout, dropped } = read({
    cabinets: [
      {
        ...big,
        wall: 'left',
        shelves: [6, 3],
        parts: [
          { type: 'riser2', surface: 3, x: 0.4, z: 9, rot: 45 },
          { type: 'pedestal', surface: 0, x: 0.4 },
          // Too high for the gap below the shelf at level 6.
          { type: 'columnstand', surface: 0, x: 0.4 },
          { type: 'standee', surface: 0, x: 0.4, asset: 'a', pw: 0.1, ph: 0.1 },
        ],
      },
    ],
  })
  // The dropped parts are the columnstand and the standee, whose asset isn't passed on for version
  // 1. Levels 6 and 3 double to 12 and 6, and the riser's surface 3 becomes 6, the shelf that 3
  // turned into. The stored z of 9 and rotation of 45 are ignored: z follows from the part's
  // depth.
  expect(dropped).toBe(2)
  expect(layout.cabinets[0]).toMatchObject({
    wall: 'front',
    shelves: [6, 12],
    parts: [
      { type: 'step2', surface: 6, z: 0.098, rot: 0 },
      { type: 'block', surface: 0, z: 0.088 },
    ],
  })
})

// A version that isn't a number, such as '4', is read as 2, like any number below 3 other than 1.
// The wall is then ignored, while `on` is already respected. The one dropped part is the plate
// turned by 10.
test.each([0, 2, 2.5, '4'])('version %j has all cabinets on the front wall', (version) => {
  const parts = [plate, { ...plate, id: 'p2', on: 'p1' }, { ...plate, id: 'p3', rot: 10 }]
  const { layout, dropped } = read({ version, cabinets: [{ ...big, wall: 'left', parts }] })
  expect(dropped).toBe(1)
  expect(layout.cabinets[0]).toMatchObject({ wall: 'front', parts: [{ rot: 0 }, { on: 'p1' }] })
})

test('version 3 has cabinets on every wall, and gets its furniture from the options', () => {
  const stored = {
    version: 3,
    curtain: false,
    cabinets: [{ ...big, wall: 'ceiling' }, big, { ...big, id: 'c2', wall: 'left', col: 1 }],
    furniture: [{ type: 'bed', x: 0, z: 2 }],
  }
  const legacyFurniture = [
    { id: 'desk_1', type: 'chair', x: 0, z: 2 },
    { type: 'chair', x: 0, z: 2 },
  ]
  // The ceiling isn't a wall id, so that cabinet is dropped; the one without a wall goes to the
  // front. The stored bed is ignored in favour of the options. The second chair is refused at the
  // first one's spot and counts as skipped, not as dropped. A stored curtain state wins over the
  // option.
  const { layout, dropped, legacySkipped } = read(stored, { legacyFurniture, curtain: true })
  expect({ dropped, legacySkipped }).toEqual({ dropped: 1, legacySkipped: 1 })
  expect(layout.curtain).toBe(false)
  expect(layout.cabinets.map(({ wall }) => wall)).toEqual(['front', 'left'])
  expect(layout.furniture).toMatchObject([{ id: 'f1', type: 'chair' }])
})

test('stored ids are kept when they are well-formed and free', () => {
  const long = 'x'.repeat(32)
  const cabinet = (id: unknown, col: number) => ({ type: 'cube', wall: 'back', id, col, row: 0 })
  const chair = (id: unknown, x: number) => ({ type: 'chair', id, x, z: 1.5 })
  const { layout, dropped } = read({
    version: 4,
    cabinets: [cabinet(long, 4), cabinet(`${long}x`, 5), cabinet(long, 6), cabinet('', 7)],
    furniture: [chair('desk_1', -1.5), chair('Desk', -0.8), chair('f1', 0), chair('desk_1', 0.8)],
  })
  // Ids are settled in reading order. 'Desk' has a capital letter and gets f1, so the chair stored
  // as f1 finds its id taken and becomes f2; the repeated desk_1 becomes f3. For cabinets, 32
  // characters are the limit.
  expect(dropped).toBe(0)
  expect(layout.cabinets.map(({ id }) => id)).toEqual([long, 'c1', 'c2', 'c3'])
  expect(layout.furniture.map(({ id }) => id)).toEqual(['desk_1', 'f1', 'f2', 'f3'])
})

test.each([
  ['on each other', { on: 'p2' }, { id: 'p2', on: 'p1' }, ['p2', undefined]],
  ['on itself', { on: 'p1' }, { id: 'p2', on: 'p1' }, [undefined, 'p1']],
  ['beside the top', {}, { id: 'p2', on: 'p1', x: 0.4652 }, [undefined, undefined]],
  ['on a missing part', {}, { id: 'p2', on: 'p9' }, [undefined, undefined]],
  ['on another surface', {}, { id: 'p2', on: 'p1', surface: 8 }, [undefined, undefined]],
  ['on a repeated id', {}, { id: 'p1', on: 'p1' }, [undefined, 'p1']],
])('parts stored %s are stacked as far as they can be', (_case, first, second, hosts) => {
  // A link that can't hold is removed, but both parts stay, hence no drops. Of two parts on each
  // other, the first keeps its link. With a repeated id, the second part gets a new id, and its
  // `on` still means the first.
  const parts = [
    { ...plate, ...first },
    { ...plate, ...second },
  ]
  const { layout, dropped } = read({ version: 4, cabinets: [{ ...big, shelves: [8], parts }] })
  expect(dropped).toBe(0)
  expect(layout.cabinets[0]?.parts.map(({ on }) => on)).toEqual(hosts)
})

test('the sixty-first patch is dropped', () => {
  // The patches are identical and have no ids, so the number of them alone decides which one is
  // left out.
  const patch = { wall: 'back', x: 0, y: 0, w: 1, h: 1 }
  const { layout, dropped } = read({ version: 4, cabinets: [], patches: Array(61).fill(patch) })
  expect([layout.patches?.length, dropped]).toEqual([60, 1])
})

/** One of everything that a layout can hold. */
function furnished(room: object | null = null) {
  const layout = createEmptyLayout(layoutBlocked(), true, room)
  // Later calls rely on the ids given in order: this cabinet is c1, the step2 is p1 and the
  // tracklight p2, whose last head is 2.
  placeCabinet(layout, 'big', 5, 0, 'oak', true, 'back')
  placePart(layout, 'c1', 'step2', 0, 0.4, 0.2, 90)
  placePart(layout, 'c1', 'tracklight', 0, 0.4, 0.2)
  placePart(layout, 'c1', 'plate', 0, 0.4, 0.2, 0, 'p1')
  const photo = { asset: 'photo', pw: 0.1, ph: 0.1 }
  placePart(layout, 'c1', 'standee', 0, 0.2, 0.2, 15, null, photo)
  setPartAim(layout, 'c1', 'p2', { tilt: 30, azim: 10 }, 2)
  placeFurniture(layout, 'desk', { x: 0, z: 1.5 })
  placeFurniture(layout, 'tablelamp', { x: 0, z: 1.5 })
  placeFurniture(layout, 'custom_art', { wall: 'left', x: 0, y: 1, asset: 'a', w: 1, h: 0.5 })
  addPatch(layout, 'back', { x: 1.5, y: 0, w: 0.33, h: 0.5 }, { asset: 'photo' })
  return layout
}

test('a layout is the same after writing and reading it', () => {
  const written = serialize(furnished())
  // furnished() doesn't look at the results of its placements, so these lengths prove that nothing
  // was refused before the round trip is compared.
  expect(written.cabinets[0]?.parts).toHaveLength(4)
  expect(written.furniture).toHaveLength(3)
  expect(written.patches).toHaveLength(1)
  const { layout, dropped } = read(JSON.stringify(written))
  expect(dropped).toBe(0)
  expect(serialize(layout)).toEqual(written)
})

test('light settings are written last, an empty list of patches not at all', () => {
  const layout = furnished()
  layout.patches = []
  const [part] = layout.cabinets[0]?.parts ?? []
  // The keys are listed with aim before brightness and `on` after both, yet the written record
  // must end in on, brightness, aim. A null aim is moved as well, since the writer looks for the
  // key and not its value.
  if (part) Object.assign(part, { aim: null, brightness: 0.5, on: 'x' })
  const written = serialize(layout)
  expect(written).not.toHaveProperty('patches')
  expect(Object.keys(written.cabinets[0]?.parts[0] ?? {}).slice(-3)).toEqual([
    'on',
    'brightness',
    'aim',
  ])
})

test('a change to a smaller room is refused if items don’t fit; when forced, it drops them', () => {
  const layout = furnished()
  const before = JSON.stringify(layout)
  expect(roomChange(layout, { type: 'igloo' })).toEqual({
    ok: false,
    reason: '未知的房型',
    blocked: [],
  })
  const small = { type: 'standard', w: 2.4, d: 2.4, h: 2.5 }
  // The picture on the left wall still fits and so isn't among the blocked items. A refusal leaves
  // the current room as it was.
  const refused = roomChange(layout, small)
  expect(refused).toMatchObject({
    ok: false,
    blocked: [
      { kind: 'cabinet', id: 'c1', name: '大櫃', wallName: '後牆' },
      { kind: 'furniture', name: '書桌', wallName: '地板' },
      { kind: 'furniture', name: '檯燈' },
      { kind: 'patch', id: 'w1', name: '牆面區塊', wallName: '後牆' },
    ],
  })
  expect(roomDef().key).toBe('standard')
  expect(blockedText(refused.blocked)).toBe('後牆的大櫃、地板的書桌、地板的檯燈、後牆的牆面區塊')
  // Four items are named in full; with eight, the text is cut short and ends in the total.
  expect(blockedText([...refused.blocked, ...refused.blocked])).toMatch(/ 等 8 項$/)

  const forced = roomChange(layout, small, { force: true })
  expect(forced).toMatchObject({ ok: true, layout: { room: small, cabinets: [] } })
  expect(roomDef().spec).toEqual(small)
  // Even a forced change works on a copy: the layout passed in keeps its cabinet and furniture.
  expect(JSON.stringify(layout)).toBe(before)
  const back = roomChange(furnished({ type: 'vault' }), null)
  // If the change were refused, `back.ok && …` would be false, which fails both expectations.
  expect(back.ok && back.layout).toMatchObject({ cabinets: [{ id: 'c1' }] })
  expect(back.ok && back.layout.room).toBeUndefined()
})
