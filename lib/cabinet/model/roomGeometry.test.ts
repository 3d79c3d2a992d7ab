/*
 * Tests the path from a room choice to its geometry: how sizes are snapped, which sizes are
 * offered, and which walls, openings, centre and roof are built. The expected values are worked
 * out for the presets, so changing a preset's size or openings means updating the tables here.
 * Lengths are in metres, and walls are listed in the order in which they are built.
 */
import { buildRoom, listRoomTypes } from '@/lib/cabinet/model/roomGeometry'
import {
  dimChoices,
  isDefaultSpec,
  ROOM_TYPES,
  roomSpec,
  specKey,
} from '@/lib/cabinet/model/roomPresets'

const standard = { type: 'standard', w: 4.8, d: 4, h: 2.5 }

test.each([
  [undefined, standard],
  [null, standard],
  [
    { type: 'standard', w: 5.1 },
    { ...standard, w: 5 },
  ],
  [
    { type: 'standard', w: 4.9 },
    { ...standard, w: 5 },
  ],
  [{ type: 'standard', w: 4.7 }, standard],
  [
    { type: 'standard', w: 2.5 },
    { ...standard, w: 2.6 },
  ],
  [
    { type: 'standard', w: 2, h: 9 },
    { ...standard, w: 2.4, h: 3.1 },
  ],
  [
    { type: 'standard', w: 9, d: '5', h: Infinity },
    { ...standard, w: 7.2 },
  ],
  [
    { type: 'hall', w: 3 },
    { type: 'hall', w: 3.1, d: 7, h: 2.8 },
  ],
  [
    { type: 'hall', w: 2.4 },
    { type: 'hall', w: 2.5, d: 7, h: 2.8 },
  ],
  [
    { type: 'hall', w: 7.2 },
    { type: 'hall', w: 7.1, d: 7, h: 2.8 },
  ],
  [{ type: 'pillar', w: 5 }, { type: 'pillar' }],
  [{ type: 'constructor' }, null],
  [{}, null],
  [5, null],
])('the choice %j becomes %j', (input, spec) => {
  expect(roomSpec(input)).toEqual(spec)
})

test('each room choice has its own key', () => {
  expect(specKey()).toBe('standard')
  expect(specKey(roomSpec())).toBe('standard')
  // A choice without sizes still fills three places in the key.
  expect(specKey({ type: 'alcove' })).toBe('["alcove",null,null,null]')
  // The default is recognised by its complete sizes, so a bare type doesn't count until roomSpec
  // has filled them in.
  expect(isDefaultSpec({ type: 'standard' })).toBe(false)
})

test('sizes are offered in the steps that a choice snaps to', () => {
  expect(dimChoices('balcony', 'h')).toEqual([2.4, 2.6, 2.8, 3])
  // The steps run both ways from the preset height 2.5 and stop at 2.3 and 3.1.
  expect(dimChoices('standard', 'h')).toEqual([2.3, 2.5, 2.7, 2.9, 3.1])
  const widths = dimChoices('hall', 'w')
  // From 2.5 to 7.1 in steps of 0.2 there are 24 widths.
  expect([widths.length, widths[0], widths.at(-1)]).toEqual([24, 2.5, 7.1])
  // Each offered width must come back unchanged, or a chooser would show a size that the room
  // doesn't get.
  expect(widths.map((w) => roomSpec({ type: 'hall', w })?.w)).toEqual(widths)
  expect(dimChoices('loft', 'h')).toEqual([4.6])
  // An inherited property name such as toString must not pass as a room type.
  expect(dimChoices('toString', 'h')).toEqual([0])
})

test('the room list shows each preset at its own size', () => {
  // Width and depth are those of the bounding box, so the area can be smaller than their product:
  // the alcove room is 4 by 5 but has 18.8, because two corners of 1.2 by 0.5 are missing.
  const lines = listRoomTypes().map((r) => [r.type, r.w, r.d, r.h, r.area, r.ping].join(' '))
  expect(lines).toEqual([
    'standard 4.8 4 2.5 19.2 5.808',
    'mini 3 3.3 2.5 9.9 2.9948',
    'study 3.6 3.6 2.5 12.96 3.9204',
    'long 2.6 5.4 2.5 14.04 4.2471',
    'vault 3.6 4.6 2.5 16.56 5.0094',
    'balcony 4.8 4 2.6 19.2 5.808',
    'crossvent 4.2 4.2 2.5 17.64 5.3361',
    'hall 5.5 7 2.8 38.5 11.6463',
    'pillar 4.8 4 2.5 19.2 5.808',
    'alcove 4 5 2.5 18.8 5.687',
    'lshape 5 6 2.5 24 7.26',
    'attic 4.5 5 3 22.5 6.8063',
    'loft 4.2 5 4.6 21 6.3525',
  ])
  // The loft is 4.6 high. With 2.4 below the mezzanine and 2 above it, 0.2 is left for the slab,
  // and 4.2 by 2.4 gives the area of 10.08.
  expect(listRoomTypes().at(-1)).toMatchObject({
    mezz: { under: 2.4, upper: 2, depth: 2.4 },
    mezzArea: 10.08,
    mezzPing: 3.0492,
  })
})

/**
 * Columns are 0.4 wide and only whole ones count, so a wall of 4.5 has 11.
 */
const walls = (input: unknown) =>
  buildRoom(input).walls.map(
    ({ id, len, cols, rows, name }) => `${id} ${len} ${cols}×${rows} ${name}`,
  )

// The cases cover the ways a wall gets its name: a single window or door, a repeated name that
// needs its side, numbers in a room with more than four walls, and names that the preset supplies.
test.each([
  [
    undefined,
    ['front 4.8 12×6 窗牆', 'right 4 10×6 門牆', 'back 4.8 12×6 後牆', 'left 4 10×6 左牆'],
  ],
  [
    { type: 'crossvent' },
    ['front 4.2 10×6 門牆', 'right 4.2 10×6 右窗牆', 'back 4.2 10×6 後牆', 'left 4.2 10×6 左窗牆'],
  ],
  [
    { type: 'hall' },
    ['front 5.5 13×6 前窗牆', 'right 7 17×6 右牆', 'back 5.5 13×6 門牆', 'left 7 17×6 左窗牆'],
  ],
  [
    { type: 'alcove' },
    [
      'front 4 10×6 牆 1・窗',
      'right 4.5 11×6 牆 2・門',
      'back_r 1.2 3×6 牆 3',
      'alcove_r 0.5 1×6 牆 4・凹間',
      'alcove 1.6 4×6 牆 5・凹間',
      'alcove_l 0.5 1×6 牆 6・凹間',
      'back_l 1.2 3×6 牆 7',
      'left 4.5 11×6 牆 8',
    ],
  ],
  [
    { type: 'attic' },
    ['front 4.5 11×7 窗山牆', 'right 5 12×3 右矮牆', 'back 4.5 11×7 門山牆', 'left 5 12×3 左矮牆'],
  ],
  [
    { type: 'loft' },
    [
      'front 4.2 10×11 窗牆（挑高）',
      'right_hi 2.6 6×11 右牆・挑高',
      'right_lo 2.4 6×5 右牆・下層',
      'back_lo 4.2 10×5 後牆・下層',
      'left_lo 2.4 6×5 左牆・下層',
      'left_hi 2.6 6×11 左牆・挑高',
      'left_up 2.4 6×4 左牆・夾層',
      'back_up 4.2 10×4 後牆・夾層',
      'right_up 2.4 6×4 右牆・夾層',
    ],
  ],
])('%j has its walls', (input, expected) => {
  expect(walls(input)).toEqual(expected)
})

// The t values run from the start of the wall and the x values from its middle. On the front wall
// of 4.8, t0 0.45 is therefore x0 -1.95. The small rooms show openings that are shifted or
// narrowed to stay 0.1 from the wall's ends: at width 2.4 the balcony opening runs from 0.1 to
// 2.3.
test.each([
  [undefined, 0, { x0: -1.95, x1: -0.05, t0: 0.45, t1: 2.35, y1: 2.26, mullion: -0.72 }],
  [undefined, 1, { id: 'o2', t0: 2.72, t1: 3.62, x0: 0.72, x1: 1.62 }],
  [{ type: 'standard', h: 2.3 }, 0, { y1: 2.1 }],
  [{ type: 'standard', h: 2.3 }, 1, { y1: 2 }],
  [{ type: 'standard', w: 2.4, d: 2.4 }, 0, { w: 1.9, t0: 0.4, mullion: 0.43 }],
  [{ type: 'balcony', w: 2.4 }, 0, { w: 2.2, t0: 0.1, t1: 2.3 }],
  [{ type: 'hall', d: 2.4 }, 1, { t0: 0.8, mullion: 0.35 }],
  [{ type: 'hall', d: 2.4 }, 2, { t0: 0.1, mullion: -0.35 }],
  [{ type: 'attic' }, 0, { t0: 1.75, t1: 2.75, y1: 2, rodY: 2.1622 }],
  [{ type: 'loft' }, 0, { t0: 1.1, t1: 3.1, y1: 3.7 }],
  [{ type: 'loft' }, 1, { wall: 'back_lo', t0: 2.92, t1: 3.82, y1: 2.02 }],
])('%j places opening %d', (input, index, expected) => {
  expect(buildRoom(input).openings[index]).toMatchObject(expected)
})

test('rooms have a centre on open floor and name their main window', () => {
  // The L is a 5 by 6 rectangle without a 2 by 3 corner centred at (1.5, 4.5). Its centroid is (0
  // - 6 * 1.5) / 24 = -0.375 and (30 * 3 - 6 * 4.5) / 24 = 2.625.
  expect(buildRoom({ type: 'lshape' }).center).toEqual({ x: -0.375, z: 2.625 })
  expect(buildRoom({ type: 'alcove' }).center).toEqual({ x: 0, z: 2.3564 })
  // In the loft the centre lies halfway to the mezzanine, which begins at 2.6.
  expect(buildRoom({ type: 'loft' }).center).toEqual({ x: 0, z: 1.3 })
  expect(buildRoom({ type: 'vault' }).mainWindow).toBeNull()
  expect(buildRoom({ type: 'hall' }).mainWindow).toBe('o1')
})

test('no wall direction is a negative zero', () => {
  for (const type of Object.keys(ROOM_TYPES)) {
    for (const { rot, c, s } of buildRoom({ type }).walls) {
      // Object.is is needed because `-0 === 0` is true.
      expect([c, s].some((value) => Object.is(value, -0))).toBe(false)
      // A half turn must be given as plus pi, so that one direction doesn't have two values.
      expect(rot).toBeGreaterThan(-Math.PI)
    }
  }
})

test('the roof line cuts the gable walls', () => {
  const { walls: cut, roof } = buildRoom({ type: 'attic' })
  // The room is 4.5 wide, so the ridge is 2.25 from either side.
  expect(roof).toEqual({ axis: 'x', ridge: 0, half: 2.25, eave: 1.3, peak: 3 })
  // The front and back walls rise from 1.3 to 3 in the middle. The side walls stand under the
  // eaves and stay level at 1.3.
  expect(cut.map(({ top }) => top)).toEqual([
    [
      [-2.25, 1.3],
      [0, 3],
      [2.25, 1.3],
    ],
    [
      [-2.5, 1.3],
      [2.5, 1.3],
    ],
    [
      [-2.25, 1.3],
      [0, 3],
      [2.25, 1.3],
    ],
    [
      [-2.5, 1.3],
      [2.5, 1.3],
    ],
  ])
})
