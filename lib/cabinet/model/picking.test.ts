/*
 * Tests how rays and grid points are resolved to cabinets, their inner faces, shelves, parts,
 * furniture and wall patches. Most tests start from a fresh room(), so the ids c1 and p1 are
 * predictable and no test sees the changes of another. A ray is an origin followed by a direction,
 * and the expected values are in metres or grid cells.
 */
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { createEmptyLayout } from '@/lib/cabinet/model/emptyLayout'
import { placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import {
  hitsCabinetBody,
  interiorHit,
  interiorPick,
  pickInCabinet,
} from '@/lib/cabinet/model/interiorPicking'
import { placePart } from '@/lib/cabinet/model/partPlacement'
import { partTopInfo, topCandidates } from '@/lib/cabinet/model/partTopPicking'
import { addPatch } from '@/lib/cabinet/model/patches'
import {
  cabinetAtPoint,
  pickFurniture,
  pickPatch,
  resolveCabinetAnchor,
} from '@/lib/cabinet/model/roomPicking'
import { placeShelf } from '@/lib/cabinet/model/shelves'

/** A room with one cabinet that has a shelf at level 8 and a step on its floor. */
function room() {
  // The order matters: the shelf and the part name the cabinet c1, which has to exist first.
  const layout = createEmptyLayout([], true, null)
  placeCabinet(layout, 'big', 5, 1, 'white', false, 'back')
  placeShelf(layout, 'c1', 8)
  placePart(layout, 'c1', 'step2', 0, 0.4, 0.2)
  const [cabinet] = layout.cabinets
  if (!cabinet) throw new Error('no cabinet')
  return { layout, cabinet }
}

test('finds the cabinet at a point of the grid, and centres a new one on a point', () => {
  const { layout } = room()
  // The cabinet starts at column 5 and is two columns wide. Column 6.9 is still inside, while 7 is
  // already past its right edge.
  expect(cabinetAtPoint(layout, 6.9, 1, 'back')?.id).toBe('c1')
  expect(cabinetAtPoint(layout, 7, 1, 'back')).toBeNull()
  // Without a wall argument the same area is empty, because the cabinet hangs on the back wall.
  expect(cabinetAtPoint(layout, 6, 1)).toBeNull()
  // Centring a two-column cabinet on 3.3 gives a left edge of 2.3, which goes to the nearest half
  // column, 2.5.
  expect(resolveCabinetAnchor(layout, 'big', 3.3, 0.2)).toEqual({ col: 2.5, row: 0 })
  // Targets outside the wall are clamped so that the cabinet still fits: on 12 columns and 6 rows
  // it starts at column 10 or row 4 at most.
  expect(resolveCabinetAnchor(layout, 'big', 3.25, 9)).toEqual({ col: 2.5, row: 4 })
  expect(resolveCabinetAnchor(layout, 'big', 30, 2)).toMatchObject({ col: 10 })
})

test('a ray can miss a cabinet with a low body', () => {
  const into = [0, 0, -1] as const
  // The floating shelf is hit at height 0.1 but passed over at 0.2. The cube accepts even a ray
  // far to its side, so a true result alone doesn't prove a hit.
  expect(hitsCabinetBody({ type: 'floatshelf' }, [0.1, 0.1, 1], into)).toBe(true)
  expect(hitsCabinetBody({ type: 'floatshelf' }, [0.1, 0.2, 1], into)).toBe(false)
  expect(hitsCabinetBody({ type: 'cube' }, [9, 9, 1], into)).toBe(true)
})

test.each([
  [[0.2, 0.7, 0.2], [0, -1, 0], 'shelf', 0.406],
  [[0.2, 0.2, 0.2], [0, -1, 0], 'floor', 0.018],
  [[0.2, 0.2, 0.2], [0, 1, 0], 'shelfUnder', 0.394],
  [[0.2, 0.7, 0.2], [0, 1, 0], 'top', 0.782],
  [[0.2, 0.2, 0.2], [0, 0, -1], 'back', 0.2],
  [[0.2, 0.2, 0.2], [1, 0, 0], 'right', 0.2],
] as const)('a ray from %j along %j meets the %s', (o, d, face, height) => {
  // The shelf at level 8 is centred at height 0.4, so a ray meets its top at 0.406 from above and
  // its underside at 0.394 from below. The floor and the top panel are met at 0.018 and 0.782.
  const hit = interiorHit(room().cabinet, o, d)
  expect(hit?.face).toBe(face)
  expect(hit?.p[1]).toBeCloseTo(height)
})

test('a ray picks the nearest thing in a cabinet', () => {
  const { layout, cabinet } = room()
  const pick = (y: number) => pickInCabinet(layout, cabinet, [0.4, y, 1], [0, 0, -1])
  // The three heights meet the step on the floor, the front edge of the shelf, and nothing but the
  // cabinet itself.
  expect(pick(0.05)).toMatchObject({ kind: 'part', part: { id: 'p1' } })
  expect(pick(0.4)).toEqual({ kind: 'shelf', k: 8 })
  expect(pick(0.3)).toEqual({ kind: 'cabinet' })
  // The pick also works when the ray starts inside the cabinet.
  expect(pickInCabinet(layout, cabinet, [0.4, 0.05, 0.2], [0, 0, -1]).kind).toBe('part')
  expect(interiorPick(cabinet, [0.4, 0.3, 1], [0, 0, -1])).toEqual([
    0.4,
    0.3,
    expect.closeTo(0.018),
  ])
  // A ray far to the right is clamped to the inner side face at 0.782 instead of being refused.
  expect(interiorPick(cabinet, [5, 0.3, 1], [0, 0, -1])).toEqual([0.782, 0.3, 0.018])
})

test('a ray points at the tops of a part from above and from the side', () => {
  const { cabinet } = room()
  const from = (o: readonly [number, number, number], d: readonly [number, number, number]) =>
    topCandidates(cabinet, o, d).map(({ index, side, x, z }) => ({ index, side, x, z }))
  // `side` is undefined for a hit from above, and toEqual ignores undefined properties.
  expect(from([0.4, 0.3, 0.15], [0, -1, 0])).toEqual([{ index: 1, x: 0.4, z: 0.15 }])
  // Below the first step: the front top is the nearest above the hit.
  expect(from([0.4, 0.05, 1], [0, 0, -1])).toEqual([
    { index: 0, side: true, x: expect.closeTo(0.4), z: expect.closeTo(0.258) },
  ])
  // Height 0.09 is above the first top, so the hit belongs to the second one.
  expect(from([0.4, 0.09, 1], [0, 0, -1])).toMatchObject([{ index: 1, side: true }])
  expect(from([0.4, -0.5, 0.2], [0, 1, 0])).toEqual([])
  // Parts whose ids are in the set are left out, so nothing remains.
  expect(topCandidates(cabinet, [0.4, 0.3, 0.15], [0, -1, 0], new Set(['p1']))).toEqual([])
  const [part] = cabinet.parts
  // The second top is 0.1 above the cabinet floor at 0.018, which makes 0.118.
  expect(part && partTopInfo(cabinet, part, 1)).toMatchObject({
    y: expect.closeTo(0.118),
    hd: 0.035,
  })
  expect(part && partTopInfo(cabinet, part, 2)).toBeNull()
})

test('a ray picks furniture and the topmost patch', () => {
  const { layout } = room()
  placeFurniture(layout, 'sofa', { x: 0, z: 2 })
  placeFurniture(layout, 'art_a', { wall: 'left', x: 0, y: 0.3 })
  const west = [-1, 0, 0] as const
  // From x 2 the ray reaches the sofa first. From x 0 it starts at the middle of the sofa and goes
  // on to the picture on the left wall.
  expect(pickFurniture(layout, [2, 0.5, 2], west)).toMatchObject({ f: { id: 'f1' } })
  expect(pickFurniture(layout, [0, 0.5, 2], west)).toMatchObject({ f: { id: 'f2' } })
  expect(pickFurniture(layout, [0, 0.5, 2], west, 'right')).toBeNull()

  // The patches cover -0.5 to 0.5 and -0.1 to 0.9 along the wall. The ray at z 2 meets the wall at
  // 0, where both lie, and the later one wins. At z 2.3 it meets the wall at -0.3, where only the
  // first one lies.
  addPatch(layout, 'left', { x: 0, y: 0, w: 1, h: 1 })
  addPatch(layout, 'left', { x: 0.4, y: 0, w: 1, h: 1 })
  expect(pickPatch(layout, [0, 0.5, 2], west, 'left')).toMatchObject({ q: { id: 'w2' }, t: 2.4 })
  expect(pickPatch(layout, [0, 0.5, 2.3], west, 'left')).toMatchObject({ q: { id: 'w1' } })
  // Rays that point away from the wall or run parallel to it pick nothing.
  expect(pickPatch(layout, [0, 0.5, 2], [1, 0, 0], 'left')).toBeNull()
  expect(pickPatch(layout, [0, 0.5, 2], [0, 0, 1], 'left')).toBeNull()
})
