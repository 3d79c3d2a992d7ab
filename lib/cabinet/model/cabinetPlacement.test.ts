/*
 * Exercises placing, moving, editing and removing cabinets and shelves, together with blocked
 * cells, item ids and the curtain. Each test builds a fresh layout and applies operations to it in
 * sequence, so later expectations depend on the earlier calls. Refusals are compared by their
 * exact text, which also pins down which check answers first when several would fail.
 */
import {
  moveCabinet,
  removeCabinet,
  removeShelf,
  setBlocked,
  setCabinetFinish,
  setCabinetOpen,
} from '@/lib/cabinet/model/cabinetEdits'
import {
  blockedConflicts,
  canPlaceCabinet,
  placeCabinet,
} from '@/lib/cabinet/model/cabinetPlacement'
import { curtainConflicts, setCurtainOn } from '@/lib/cabinet/model/curtain'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import { placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import { configureStableIds, nextId } from '@/lib/cabinet/model/itemIds'
import { placePart } from '@/lib/cabinet/model/partPlacement'
import { canPlaceShelf, ceilingAbove, placeShelf, surfaceBelow } from '@/lib/cabinet/model/shelves'
import { isBlockedCell } from '@/lib/cabinet/model/wallCells'

/**
 * The blocked cells and the curtain flag have to agree, so both come from the same argument.
 */
const standard = (curtain = true) => createEmptyLayout(layoutBlocked(curtain), curtain, null)

// The wall takes a cube at column 11 but not at 11.5, because 11.5 + 1 passes its 12 columns.
// '__proto__' shows that names inherited by every object don't count as types.
test.each([
  ['an unknown type', '__proto__', 4, 0, 'back', '未知的櫃體型號'],
  ['an unknown wall', 'cube', 4, 0, 'ceiling', '未知的牆面'],
  ['a quarter of a cell', 'cube', 0.25, 0, 'back', '位置必須是半格的倍數'],
  ['a text instead of a number', 'cube', '1', 0, 'back', '位置必須是半格的倍數'],
  ['half a cell', 'cube', 4.5, 0.5, 'back', true],
  ['the end of the wall', 'cube', 11, 0, 'back', true],
  ['past the end of the wall', 'cube', 11.5, 0, 'back', '超出牆面範圍'],
  ['above the top of the wall', 'tensionrack', 4, 0.5, 'back', '超出牆面範圍'],
  ['over the window', 'cube', 2, 2, 'front', '這裡是窗戶，不能放'],
  ['under the window', 'cube', 2, 0, 'front', true],
  ['over the door', 'cube', 7, 0, 'right', '這裡是門，不能放'],
  ['through a door’s frame', 'cube', 0, 0, 'back', '會穿過門，不能放'],
])('placing a cabinet: %s', (_case, type, col, row, wall, verdict) => {
  expect(canPlaceCabinet(standard(), type, col, row, 'white', null, wall)).toBe(verdict)
  // An unknown finish is reported before a bad wall or position. The type is fixed to 'cube' here
  // because an unknown type would be reported earlier still.
  expect(canPlaceCabinet(standard(), 'cube', col, row, 'gold', null, wall)).toBe('未知的外觀')
})

test('cabinets keep clear of each other, also round a corner', () => {
  const layout = standard()
  const place = (type: string, col: number, wall: string) => {
    const result = placeCabinet(layout, type, col, 0, 'white', true, wall)
    return result.ok || result.reason
  }
  expect(place('big', 2, 'back')).toBe(true)
  // The big cabinet covers columns 2 to 4 and the cube 4 to 5: sharing an edge is not an overlap.
  expect(place('cube', 4, 'back')).toBe(true)
  expect(place('cube', 3.5, 'back')).toBe('與其他櫃體重疊')
  expect(place('cube', 0, 'right')).toBe(true)
  // The last column of the front wall and the first of the right wall meet in one corner, so the
  // two cubes collide although they hang on different walls.
  expect(place('cube', 11, 'front')).toBe('與隔壁牆的櫃體相撞')
  // Moved to 2.5, the big cabinet would reach column 4.5 and overlap the cube that starts at 4. At
  // row 2 it passes above that cube, and its own old place doesn't count.
  expect(moveCabinet(layout, 'c1', 2.5, 0)).toMatchObject({ reason: '與其他櫃體重疊' })
  expect(moveCabinet(layout, 'c1', 1.5, 2).ok).toBe(true)
})

test('cabinets stand on rugs, not in furniture', () => {
  const layout = standard()
  expect(placeFurniture(layout, 'rug_round', { x: 0, z: 2.9 }).ok).toBe(true)
  // The same place is judged twice: the rug beneath it is ignored, while the chair blocks it.
  expect(canPlaceCabinet(layout, 'cube', 5, 0, 'white', null, 'back')).toBe(true)
  expect(placeFurniture(layout, 'chair', { x: 0, z: 3.7 }).ok).toBe(true)
  expect(canPlaceCabinet(layout, 'cube', 5, 0, 'white', null, 'back')).toBe('與家具（辦公椅）相撞')
})

test('a cabinet that is too high for a pitched roof is refused because of the roof', () => {
  const layout = createEmptyLayout([], false, { type: 'attic' })
  const judge = (type: string, col: number, row: number, wall = 'front') =>
    canPlaceCabinet(layout, type, col, row, 'white', null, wall)
  // At row 5 a cabinet four cells high would end at row 9, above the wall. As its columns fit, the
  // roof is named as the cause.
  expect(judge('glasstower', 5, 5)).toBe('太高了，會頂到斜屋頂')
  // Here the columns overrun as well, so the general message about the wall's range wins.
  expect(judge('glasstower', 10.5, 5)).toBe('超出牆面範圍')
  // This cube fits the wall's grid but not the slope, so the refusal comes from the later
  // collision check. The cell is reported as blocked even though the layout was created without
  // blocked cells.
  expect(judge('cube', 0, 3)).toBe('會頂到斜屋頂，不能放')
  expect([isBlockedCell(layout, 0, 3), isBlockedCell(layout, 0, 2)]).toEqual([true, false])
})

test('refusals use a default name for blocked cells without a label', () => {
  // One rectangle without a label serves both walls, which shows that the fallback name depends on
  // the wall: a window in front, a forbidden area elsewhere.
  const nameless = { c0: 0, c1: 12, r0: 0, r1: 6 }
  const layout = setBlocked(standard(), { front: [nameless], back: [nameless] })
  expect(canPlaceCabinet(layout, 'cube', 8, 0)).toBe('這裡是窗戶，不能放')
  expect(canPlaceCabinet(layout, 'cube', 8, 0, 'white', null, 'back')).toBe('這裡是禁放區，不能放')
})

test('shelves are only placed on free levels within the cabinet’s range', () => {
  const layout = standard()
  placeCabinet(layout, 'cube', 8, 0, 'white', false)
  placeCabinet(layout, 'wireshelf', 9, 0, 'white', false)
  expect(canPlaceShelf(layout, 'c9', 3)).toBe('找不到櫃體')
  expect(canPlaceShelf(layout, 'c2', 3)).toBe('這個櫃體不能加層板')
  // 1 and 7 lie just outside the range, 2.5 falls between two levels, and the text '3' is refused
  // although level 3 is free.
  for (const level of [1, 7, 2.5, '3']) {
    expect(canPlaceShelf(layout, 'c1', level)).toBe('層位超出範圍（2–6）')
  }
  // Level 5 is placed before level 3 on purpose: the list is expected to come back sorted.
  expect(placeShelf(layout, 'c1', 5)).toEqual({ ok: true, k: 5 })
  expect(placeShelf(layout, 'c1', 3).ok).toBe(true)
  expect(placeShelf(layout, 'c1', 3)).toEqual({ ok: false, reason: '該層位已有層板' })
  const [cabinet] = layout.cabinets
  expect(cabinet?.shelves).toEqual([3, 5])
  expect(cabinet && ceilingAbove(cabinet, 3)).toBeCloseTo(0.244)
  expect(cabinet && ceilingAbove(cabinet, 5)).toBeCloseTo(0.382)
  // Height 0.1 lies below both shelves and gives 0, the cabinet's floor; 0.156 already counts as
  // on shelf 3, and 0.4 is above shelf 5.
  expect(cabinet && [0.1, 0.156, 0.4].map((y) => surfaceBelow(cabinet, y))).toEqual([0, 3, 5])
})

test('removing a shelf or a cabinet also removes its contents', () => {
  const layout = standard()
  placeCabinet(layout, 'glasstower', 8, 0)
  const put = (surface: number, on: string | null = null) =>
    placePart(layout, 'c1', 'plate', surface, 0.2, 0.2, 0, on)
  put(8)
  // This plate stands on the first one but is stored with surface 8 too, so removing shelf 8 takes
  // both.
  put(8, 'p1')
  put(0)
  expect(removeShelf(layout, 'c1', 9)).toEqual({ ok: false, reason: '該層位沒有層板' })
  expect(removeShelf(layout, 'c1', 8)).toEqual({ ok: true, removedParts: 2 })
  expect(setCabinetOpen(layout, 'c1', 'true')).toEqual({ ok: false, reason: 'open 必須是布林' })
  expect(setCabinetOpen(layout, 'c1', true)).toMatchObject({ cabinet: { open: true } })
  // Closing must delete the key rather than store false, as the next line checks.
  setCabinetOpen(layout, 'c1', false)
  expect(layout.cabinets[0]).not.toHaveProperty('open')
  expect(setCabinetFinish(layout, 'c1', 'toString').ok).toBe(false)
  // Of the default shelves 8, 16 and 24 two are left, and with the plate on the floor that makes
  // three items.
  expect(removeCabinet(layout, 'c1')).toMatchObject({ ok: true, removedItems: 3 })
  expect(layout.cabinets).toEqual([])
})

test('new ids continue from the highest number of their kind', () => {
  const layout = standard()
  expect((['c', 'p', 'f', 'w'] as const).map((kind) => nextId(layout, kind))).toEqual([
    'c1',
    'p1',
    'f1',
    'w1',
  ])
  // 'c010' counts as 10 and 'cabinet' has no number, so the next id is c11.
  for (const [i, id] of ['c2', 'c010', 'cabinet'].entries()) {
    placeCabinet(layout, 'cube', 8 + i, 0, 'white', true, 'front', id)
  }
  expect(nextId(layout, 'c')).toBe('c11')
  configureStableIds((kind) => `${kind}-own`)
  expect(nextId(layout, 'c')).toBe('c-own')
  // The issuer is set apart from any layout, so it has to be reset or it would go on numbering
  // items afterwards.
  configureStableIds(null)
  // Too large for a JavaScript number: rounding would give the same id again.
  placeCabinet(layout, 'cube', 11, 0, 'white', true, 'front', `c${'9'.repeat(20)}`)
  // Twenty nines plus one is a 1 followed by twenty zeros, expected here to the last digit.
  expect(nextId(layout, 'c')).toBe(`c1${'0'.repeat(20)}`)
})

test('the curtain is hung only where nothing stands in its way', () => {
  const layout = standard(false)
  placeCabinet(layout, 'cube', 0, 0)
  placeCabinet(layout, 'cube', 6, 0)
  const plant = placeFurniture(layout, 'coatrack', { x: 0.3, z: 0.7 })
  expect(plant.ok).toBe(true)
  expect(blockedConflicts(layout, layoutBlocked(true))).toEqual([
    { wall: 'front', id: 'c1' },
    { wall: 'front', id: 'c2' },
  ])
  // The coat rack is not listed: it stands clear of the curtain.
  expect(curtainConflicts(layout)).toEqual([
    { kind: 'cabinet', id: 'c1' },
    { kind: 'cabinet', id: 'c2' },
  ])
  expect(setCurtainOn(layout, true)).toBe('窗簾的位置有 2 個櫃體，請先移開再裝回窗簾')
  removeCabinet(layout, 'c1')
  removeCabinet(layout, 'c2')
  placeFurniture(layout, 'roundstool', { x: -2.2, z: 0.2 })
  // The refused call must not have changed the flag, which the next line checks.
  expect(setCurtainOn(layout, true)).toBe('窗簾的位置有 1 件家具，請先移開再裝回窗簾')
  expect(layout.curtain).toBe(false)
  layout.furniture = []
  expect(setCurtainOn(layout, true)).toBe(true)
  // Hanging the curtain has to bring back its blocked cells as well as the flag; the layout then
  // equals one created with a curtain.
  expect(layout).toEqual(standard(true))
  expect(setCurtainOn(layout, false)).toBe(true)
  expect(layout).toEqual(standard(false))
})
