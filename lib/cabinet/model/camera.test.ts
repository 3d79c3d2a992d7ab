/*
 * Checks how far a camera or a ray may go in the preset rooms before it meets a wall, beam, roof
 * or mezzanine. The model functions read the current room, which is shared module state, so a test
 * enters a room first, and each later call of enter() changes the answers that follow. Lengths are
 * in metres. Some functions take positions in a wall's own frame and others in the room's plan, so
 * the same spot can have different numbers.
 */
import {
  cameraCeilLimit,
  ceilRayHit,
  focusTopAt,
  roomRayLimit,
} from '@/lib/cabinet/model/cameraLimits'
import { cameraPlanPos, cameraTweenPath } from '@/lib/cabinet/model/cameraPaths'
import {
  camBeams,
  cameraMaxY,
  ceilAt,
  ceilingAt,
  floorY,
  roofAt,
  roofRayHit,
} from '@/lib/cabinet/model/ceilings'
import { enterRoomSpec } from '@/lib/cabinet/model/currentRoom'
import { ROOM_TYPE_IDS } from '@/lib/cabinet/model/roomPresets'
import { roomSurfaceHit } from '@/lib/cabinet/model/roomSurfaces'
import { clampPointInRoom, pointInRoom } from '@/lib/cabinet/model/walkArea'

const enter = (type?: string) => enterRoomSpec(type && { type })

test('the walk area keeps its margin, and points outside are moved into it', () => {
  enter()
  // The right wall is at x = 2.4, so a margin of 0.1 ends at 2.3. The last point lies on that
  // limit and passes because its margin is a hair smaller.
  expect([pointInRoom(0, 2), pointInRoom(2.35, 2, 0.1), pointInRoom(2.3, 2, 0.099999)]).toEqual([
    true,
    false,
    true,
  ])
  expect(clampPointInRoom(3, 2)).toEqual({ x: expect.closeTo(2.2999, 6), z: 2 })
  enter('pillar')
  expect([pointInRoom(-2.2, 3.8), pointInRoom(-2, 3.8)]).toEqual([false, true])
  for (const type of ROOM_TYPE_IDS) {
    enter(type)
    for (const [x, z] of [
      [9, 9],
      [-2.2, 3.9],
      [1.2, 2.2],
      [2, 5.5],
    ] as const) {
      const moved = clampPointInRoom(x, z, 0.2)
      // The margin here is slightly below the 0.2 used for the move, so a point that lands on the
      // edge doesn't fail through rounding.
      expect(pointInRoom(moved.x, moved.z, 0.199)).toBe(true)
    }
  }
})

test('the ceiling’s height depends on beams and storeys', () => {
  enter()
  // cameraMaxY() takes off half the radius, not all of it: 2.5 - 0.4 / 2 = 2.3.
  expect([ceilingAt(0, 2), cameraMaxY(0, 2, 0.4)]).toEqual([2.5, 2.3])
  enter('pillar')
  // The beam starts just behind z = 3.6, so it counts only once the pad of 0.1 widens it.
  expect([ceilingAt(0, 3.6), ceilingAt(0, 3.6, 0.1)]).toEqual([2.5, 2.15])
  enter('loft')
  expect([ceilAt(0, 4), ceilAt(0, 4, 1), ceilAt(0, 1), floorY(0), floorY(1)]).toEqual([
    2.4, 4.6, 4.6, 0, 2.6,
  ])
  // The upper storey ignores the slab, and the front wall gets the slab alone. A wall under the
  // mezzanine also gets a beam as large as the room, which is why the next check finds 2.4 at z =
  // 1, outside the slab.
  expect(
    [camBeams('back_up'), camBeams('front'), camBeams('back_lo')].map((b) => b.length),
  ).toEqual([0, 1, 2])
  expect(ceilingAt(0, 1, 0, 'back_lo')).toBe(2.4)
})

test('a rising ray ends at the roof', () => {
  enter()
  expect(roofRayHit([0, 1, 2], [0, 1, 0])).toBeNull()
  enter('attic')
  expect(roofRayHit([0, 1, 2], [1, 0, 0])).toBeNull()
  // A ray that starts above the roof ends where it starts.
  expect(roofRayHit([0, 3.5, 2], [0, 1, 0])).toEqual({ x: 0, y: 3.5, z: 2 })
  const hit = roofRayHit([0, 1, 2], [1, 1, 0], 0.1)
  expect(hit && roofAt(hit.x, hit.z) - 0.1).toBeCloseTo(hit?.y ?? 0, 9)
})

test('a camera stops below beams', () => {
  enter()
  expect(cameraCeilLimit('front', 0, 1, 0, 1, 1, 0.1)).toBe(Infinity)
  enter('pillar')
  // Moves to the back wall and rises by 0.2 m per metre: the beam there hangs at 2.15 m.
  expect(cameraCeilLimit('front', 0, 1.5, 0, 0.2, 1, 0.1)).toBeCloseTo(3.55)
  // The start is already too high, since 2.2 is more than 2.15 - 0.1. A rising camera can't
  // recover and gets 0, while a level one first moves out from under the beam and then meets
  // nothing.
  expect(cameraCeilLimit('back', 0, 2.2, 0, 1, 1, 0.1)).toBe(0)
  expect(cameraCeilLimit('back', 0, 2.2, 0, 0, 1, 0.1)).toBe(Infinity)
  expect(focusTopAt('back', 0, 0.1)).toBeCloseTo(2.05)
  expect(focusTopAt('front', 0, 3)).toBe(0)
})

test('in a room with a mezzanine, a rising ray ends at the ceiling of its storey', () => {
  const up = [0, 1, 0] as const
  enter()
  expect(ceilRayHit([0, 1, 1], up)).toBeNull()
  enter('loft')
  expect(ceilRayHit([0, 1, 4], up, 0.1)).toEqual({ x: 0, y: 2.3, z: 4 })
  expect(ceilRayHit([0, 1, 1], up)).toEqual({ x: 0, y: 4.6, z: 1 })
  // This ray is at z = 2.4 when it reaches the slab's underside height, just in front of the slab,
  // and at z = 4.6 when it reaches the ceiling, above the slab. A ray from the lower storey may
  // not end there, so there is no hit.
  expect(ceilRayHit([0, 1, 1], [0, 1, 1])).toBeNull()
  expect(ceilRayHit([0, 3, 4], up)).toEqual({ x: 0, y: 4.6, z: 4 })
  expect(ceilRayHit([0, 3, 4], [0, 0, 1])).toBeNull()
})

test('a camera stays within the walk area', () => {
  enter()
  // A camera on the wall that moves along it never gains the distance r from it, so its limit is
  // 0.
  expect(roomRayLimit('front', 0, 0, 1, 0, 0.2)).toBe(0)
  expect(roomRayLimit('front', 0, 0, 0, 1, 0.2)).toBeCloseTo(3.8)
  expect(cameraPlanPos('front', 0, 0, 1, 2, 0.2)).toEqual({ x: 0, z: 2 })
  expect(cameraPlanPos('front', 0, 0, 1, 9, 0.2).z).toBeCloseTo(3.8)
  enter('lshape')
  // In an L-shaped room, a camera that moves back towards the missing corner stops at its wall.
  const beside = cameraPlanPos('back', 0, -1, 1, 2.5, 0.2)
  expect(beside).toEqual({ x: expect.closeTo(-1.3, 3), z: expect.closeTo(1.3, 3) })
  enter('loft')
  // The camera's height is 2.6 + 0.5 = 3.1, too low to see over the rail, so it stops 0.2 before
  // the mezzanine's edge. At 2.6 + 1.7 = 4.3 it may pass the rail and keeps the full distance.
  const low = cameraPlanPos('back_up', 0, 0, 1, 4, 0.2, { fy: 0.5, dy: 0 })
  expect(low.z).toBeCloseTo(5 - 2.6 - 0.2, 3)
  const high = cameraPlanPos('back_up', 0, 0, 1, 4, 0.2, { fy: 1.7, dy: 0 })
  expect(high.z).toBe(4)
})

test('a camera goes round an inner corner, not through a floor', () => {
  enter('lshape')
  const a = { x: 2, z: 2 }
  const b = { x: -0.5, z: 5.5 }
  expect(cameraTweenPath(a, { x: -2, z: 2 })).toEqual([a, { x: -2, z: 2 }])
  // The straight line cuts through the missing corner. The path turns at the inner corner moved
  // inwards by 0.1, the default radius of 0.05 plus another 0.05.
  expect(cameraTweenPath(a, b)).toEqual([a, { x: expect.closeTo(0.4), z: expect.closeTo(2.9) }, b])
  expect(cameraTweenPath(a, { x: 2, z: 5 })).toBeNull()
  enter('loft')
  const levels = { from: 'front', to: 'back_lo', ya: 1.5, yb: 1.5 }
  const way = [
    { x: 0, z: 1 },
    { x: 0, z: 4 },
  ] as const
  expect(cameraTweenPath(...way, 0.1, levels)).toEqual(way)
  // The height climbs from 1.5 to 2.5 on the way, but under the slab it may not exceed 2.4 - 0.1 =
  // 2.3.
  expect(cameraTweenPath(...way, 0.1, { ...levels, yb: 2.5 })).toBeNull()
  expect(cameraTweenPath(...way, 0.1, { ...levels, to: 'back_up' })).toBeNull()
})

// In the standard room a ray straight up hits nothing, while the attic and the loft do return a
// hit overhead. The second pillar ray starts behind the pillar's front face at z = 3.6 and goes on
// to the back wall.
test.each([
  ['standard', [0, 1, 2], [0, 0, 1], { x: 0, y: 1, z: 4 }],
  ['standard', [0, 1, 2], [0, -1, 0], { x: 0, y: 0, z: 2 }],
  ['standard', [0, 1, 2], [0, 1, 0], null],
  ['pillar', [-2.2, 1, 2], [0, 0, 1], { x: -2.2, y: 1, z: 3.6 }],
  ['pillar', [-2.2, 1, 3.8], [0, 0, 1], { x: -2.2, y: 1, z: 4 }],
  ['attic', [0, 1, 2], [0, 1, 0], { x: 0, y: 3, z: 2 }],
  ['loft', [0, 1, 4], [0, 1, 0], { x: 0, y: 2.4, z: 4 }],
  ['loft', [0, 3, 4], [0, 0, 1], { x: 0, y: 3, z: 5 }],
] as const)('in the room %s a ray from %j along %j ends at %j', (type, o, d, end) => {
  enter(type)
  const hit = roomSurfaceHit(o, d)
  if (!end) expect(hit).toBeNull()
  else {
    expect(hit?.x).toBeCloseTo(end.x)
    expect(hit?.y).toBeCloseTo(end.y)
    expect(hit?.z).toBeCloseTo(end.z)
  }
})
