/*
 * Checks the floor outline geometry on a rectangle, an L shape and a U shape, whose inner corners
 * are where simple corner or edge tests would go wrong.
 */
import {
  insetPoly,
  pointInPoly,
  polyArea,
  rayExit,
  rectInPoly,
  type PlanPoint,
} from '@/lib/cabinet/model/floorPlan'

const rect: PlanPoint[] = [
  [-2.4, 0],
  [2.4, 0],
  [2.4, 4],
  [-2.4, 4],
]
const ell: PlanPoint[] = [
  [-2.5, 0],
  [2.5, 0],
  [2.5, 3],
  [0.5, 3],
  [0.5, 6],
  [-2.5, 6],
]
const notched: PlanPoint[] = [
  [0, 0],
  [4, 0],
  [4, 4],
  [3, 4],
  [3, 2],
  [1, 2],
  [1, 4],
  [0, 4],
]

test.each([
  [0, 2, true],
  [-2.4, 0, true],
  [2.4, 2, false],
  [0, 4, false],
])('a rectangle holds (%d, %d): %p', (x, z, inside) => {
  expect(pointInPoly(rect, x, z)).toBe(inside)
})

test('a footprint may touch walls but not reach past an inner corner', () => {
  expect(rectInPoly(rect, { x0: -2.4, x1: -1.8, z0: 0, z1: 0.6 })).toBe(true)
  expect(rectInPoly(ell, { x0: 0, x1: 1, z0: 2.5, z1: 3.5 })).toBe(false)
  // All four corners lie inside the two arms of the U; only the outline points (1, 2) and (3, 2)
  // within the footprint give it away.
  expect(rectInPoly(notched, { x0: 0.5, x1: 3.5, z0: 0.5, z1: 3.5 })).toBe(false)
  // Shrinking by 2e-6 on each side turns a width of 3e-6 negative.
  expect(rectInPoly(rect, { x0: 0, x1: 3e-6, z0: 1, z1: 2 })).toBe(false)
})

test('an inset outline keeps its margin at inner corners too', () => {
  expect(insetPoly(rect, 0.3)).toEqual([
    [expect.closeTo(-2.1), expect.closeTo(0.3)],
    [expect.closeTo(2.1), expect.closeTo(0.3)],
    [expect.closeTo(2.1), expect.closeTo(3.7)],
    [expect.closeTo(-2.1), expect.closeTo(3.7)],
  ])
  // Point 3 is the inner corner (0.5, 3): both adjoining walls move towards lower values, giving
  // (0.2, 2.7).
  expect(insetPoly(ell, 0.3)[3]).toEqual([expect.closeTo(0.2), expect.closeTo(2.7)])
})

test('a ray ends at the opposite side; from outside, its length is zero', () => {
  expect(rayExit([rect], 0, 0, 0, 1)).toBe(4)
  expect(rayExit([ell], 2.5, 1.5, -1, 0)).toBe(5)
  expect(rayExit([rect], 5, 5, 0, 1)).toBe(0)
  expect(polyArea(ell)).toBe(24)
})
