/*
 * Checks that entering a room refills the shared tables and rules, and that wall frames, blocked
 * cells and empty layouts follow from them. The default room is compared with the constants of the
 * standard room, and other presets cover mezzanines, floor-length windows and curtains. WALLS,
 * WALL_IDS, ROOM_BOX and PATCH_OPENINGS are changed in place, so the imported objects show
 * whichever room was entered last, and a test must read them after it enters its room.
 */
import {
  camLvl,
  currentRules,
  enterRoom,
  enterRoomSpec,
  PATCH_OPENINGS,
  ROOM_BOX,
  roomDef,
  roomRules,
  WALL_IDS,
  wallOpenings,
  WALLS,
  wallSpan,
} from '@/lib/cabinet/model/currentRoom'
import { createEmptyLayout, layoutBlocked, normBlocked } from '@/lib/cabinet/model/emptyLayout'
import { ROOM_TYPE_IDS } from '@/lib/cabinet/model/roomPresets'
import {
  CURTAIN_BLOCKED,
  CURTAIN_OBSTACLES,
  DOOR_BLOCK,
  DOOR_CLEAR,
  DOOR_OBSTACLE,
  STD_WALLS,
  WINDOW_BLOCKED,
} from '@/lib/cabinet/model/standardRoom'
import { MAX_CABINET_DEPTH } from '@/lib/cabinet/model/wallBlocks'
import {
  obstaclesOf,
  wallToWorld,
  worldBoxToWallBlock,
  worldToWall,
} from '@/lib/cabinet/model/wallFrames'

// The current room outlives a test, so without this reset a test would start in the room that the
// one before it left behind.
beforeEach(() => {
  enterRoomSpec()
})

/** The same record with every number compared to nine decimals. */
const near = <T extends object>(record: T): T =>
  Object.fromEntries(
    Object.entries(record).map(([key, value]) => [
      key,
      typeof value === 'number' ? expect.closeTo(value, 9) : value,
    ]),
  ) as T

test('the default room’s rules match the constants of standardRoom.ts', () => {
  const rules = currentRules()
  expect(rules.fixedBlocks.right).toEqual([DOOR_BLOCK])
  expect(rules.winBlocksOn.front).toEqual(WINDOW_BLOCKED)
  // Without a curtain just the first window block remains, and the others belong to the curtain.
  expect(rules.winBlocksOff.front).toEqual(WINDOW_BLOCKED.slice(0, 1))
  expect(rules.curtainBlocks.front).toEqual(CURTAIN_BLOCKED)
  expect(rules.curtainObs).toEqual(CURTAIN_OBSTACLES.map(near))
  expect(rules.doorObs).toEqual([near(DOOR_OBSTACLE)])
  // The area to keep clear at the door is a flat patch on the floor, so both of its heights are 0.
  expect(rules.doorClear).toEqual([{ ...near(DOOR_CLEAR), y0: 0, y1: 0, label: '門' }])
  expect(PATCH_OPENINGS.right).toEqual([near({ x0: 0.65, x1: 1.69, y0: 0, y1: 2.09, label: '門' })])
  // Seen from a side wall, the room's sizes swap: half of the depth of 4 becomes halfW, and the
  // width of 4.8 becomes the depth.
  expect(wallSpan('left')).toMatchObject({ halfW: 2, depth: 4.8, height: 2.5 })
  expect(ROOM_BOX).toEqual({ xL: -2.4, xR: 2.4, depth: 4, height: 2.5 })
  expect(MAX_CABINET_DEPTH).toBe(0.45)
  for (const { id, name: _name, ...frame } of Object.values(STD_WALLS)) {
    expect(WALLS[id]).toMatchObject(frame)
  }
})

test.each([null, '', { type: 'igloo' }, { type: 'standard', w: 4.8, d: 4, h: 2.5 }])(
  'the choice %j keeps the default room',
  (spec) => {
    const before = roomDef()
    // toBe() compares identity: a choice with the key of the current room must return the same
    // definition, not build an equal one. The last choice spells out the default sizes and so has
    // the default key.
    expect(enterRoomSpec(spec)).toBe(before)
    expect(enterRoom({ room: spec })).toBe(before)
  },
)

test('a room with a mezzanine has nine walls on two storeys', () => {
  enterRoomSpec({ type: 'loft' })
  expect(WALL_IDS).toHaveLength(9)
  expect(WALL_IDS.filter((wall) => camLvl(wall) === 1)).toEqual(['left_up', 'back_up', 'right_up'])
  expect(currentRules().doorClear.map(({ label, level }) => [label, level])).toEqual([
    ['門', 0],
    ['樓梯', 0],
  ])
  expect(currentRules().structObs.map(({ label }) => label)).toEqual([
    '夾層樓板',
    '樓梯',
    '欄杆',
    '欄杆',
    '樓梯口',
  ])
})

test('a floor-length window’s curtain blocks no wall cells, but is an obstacle', () => {
  enterRoomSpec({ type: 'balcony' })
  const { curtainBlocks, curtainObs, doorClear } = currentRules()
  expect(curtainBlocks.front).toEqual([])
  expect(curtainObs).toHaveLength(2)
  expect(doorClear[0]).toEqual(
    near({ x0: -1.2, x1: 1.2, y0: 0, y1: 0, z0: 0, z1: 0.5, label: '落地窗' }),
  )
})

test('points are converted to a wall’s frame and back in every room', () => {
  // The origin of a wall's frame is the middle of its base. The right wall is 4 long, so its
  // origin is at z = 2, and the world's z = 3 becomes x = 1 along the wall.
  expect(wallToWorld('right', { x: 0, y: 0, z: 0 })).toEqual({ x: 2.4, y: 0, z: 2 })
  expect(worldToWall('right', { x: 2.4, y: 1, z: 3 })).toEqual({ x: 1, y: 1, z: 0 })
  const p = { x: 0.3, y: 1.1, z: 0.2 }
  // An unknown wall id falls back to the front wall's frame.
  expect(wallToWorld('nowhere', p)).toEqual(wallToWorld('front', p))
  for (const type of ROOM_TYPE_IDS) {
    enterRoomSpec({ type })
    // Turning a point into the room's frame and back can leave rounding errors, so the result is
    // compared through near().
    for (const wall of WALL_IDS) expect(worldToWall(wall, wallToWorld(wall, p))).toEqual(near(p))
  }
})

test('a copy of the rules can be changed freely', () => {
  // roomRules() copies through JSON, so emptying its list leaves the model's own rules as they
  // were.
  roomRules().doorObs.length = 0
  expect(currentRules().doorObs).toHaveLength(1)
  // Openings are matched by the exact id, so here an unknown wall finds none instead of falling
  // back to the front wall.
  expect(wallOpenings('nowhere')).toEqual([])
})

// Columns count from the wall's left end at x = -2.4 in cells of 0.4, and end indices are
// exclusive. For the box on the wall, x from 0 to 0.5 gives 2.4 / 0.4 = 6 and 2.9 / 0.4 = 7.25,
// rounded up to 8. The box out of reach starts 0.5 from the wall, beyond the greatest cabinet
// depth of 0.45.
test.each([
  ['out of reach', 'floor', { x0: 0, x1: 0.4, y0: 0, y1: 0.5, z0: 0.5, z1: 1 }, null],
  ['on the floor', 'floor', { x0: 0, x1: 0.4, y0: 0, y1: 0.5, z0: 0, z1: 1 }, [6, 7, 0, 3]],
  ['on the wall', 'wall', { x0: 0, x1: 0.5, y0: 0.8, y1: 1.3, z0: 0, z1: 0.1 }, [6, 8, 2, 4]],
] as const)('the wall cells that are blocked by a box %s', (_case, kind, box, cells) => {
  const block = worldBoxToWallBlock('front', box, kind)
  expect(block && [block.c0, block.c1, block.r0, block.r1]).toEqual(cells)
})

describe('an empty layout', () => {
  test('has the fixed blocks of its room, and a curtain if the given cells include it', () => {
    const bare = createEmptyLayout()
    expect(bare).toMatchObject({ version: 4, curtain: false, cabinets: [], furniture: [] })
    expect(bare.walls.right).toEqual({ cols: 10, rows: 6, blocked: [DOOR_BLOCK] })
    expect(bare.walls.front?.blocked).toEqual([])
    // The default room isn't recorded in a layout, even when it is named explicitly, as in the
    // last check of this test. enterRoom() reads a missing room as the default one.
    expect(bare.room).toBeUndefined()

    expect(createEmptyLayout(layoutBlocked(true)).curtain).toBe(true)
    expect(createEmptyLayout(layoutBlocked(false))).toMatchObject({
      curtain: false,
      walls: { front: { blocked: WINDOW_BLOCKED.slice(0, 1) } },
    })
    expect(createEmptyLayout([], true, { type: 'standard' }).room).toBeUndefined()
  })

  test('layoutBlocked() stands for the window cells of any room', () => {
    const blocked = layoutBlocked(true)
    // The request for a curtain has no effect in the vault.
    expect(createEmptyLayout(blocked, undefined, { type: 'vault' }).curtain).toBe(false)
    expect(createEmptyLayout(blocked, true).curtain).toBe(true)
    enterRoomSpec({ type: 'mini' })
    expect(normBlocked(blocked).front).toEqual(currentRules().winBlocksOn.front)
    // A spread copy no longer stands for the current room's window. Its cells are taken literally,
    // so they stay those of the standard room even in the mini room.
    expect(normBlocked({ ...blocked }).front).toEqual(WINDOW_BLOCKED)
  })

  test('has its curtains as obstacles until they are taken down', () => {
    const layout = createEmptyLayout([], true)
    // This is a function because the obstacles have to be worked out again after the layout's
    // curtain flag changes.
    const labels = () => obstaclesOf(layout).map(({ label }) => label)
    expect(labels()).toEqual(['門', '窗簾', '窗簾'])
    layout.curtain = false
    expect(labels()).toEqual(['門'])
  })
})
