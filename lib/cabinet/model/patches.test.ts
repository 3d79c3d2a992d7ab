/*
 * Tests the wall patches from the placement rules through normalising and editing to the covering
 * of whole walls. A patch's `x` is its middle along the wall and `y` its lower edge, so half the
 * width counts to either side. Most cases use the standard room, whose front wall runs from -2.4
 * to 2.4 and is 2.5 high; two use an attic, where the roof line limits the height.
 */
import { createEmptyLayout } from '@/lib/cabinet/model/emptyLayout'
import { removePatch, reorderPatch, updatePatch } from '@/lib/cabinet/model/patchEdits'
import { addPatch, canPlacePatch, normPatch } from '@/lib/cabinet/model/patches'
import { wholeWallRects } from '@/lib/cabinet/model/wallRects'

const standard = () => createEmptyLayout([], true, null)
/**
 * Spans 0.75 to 1.25 along the wall, which keeps it clear of the front window.
 */
const square = { x: 1, y: 0, w: 0.5, h: 0.5 }

test.each([
  [{ wall: 'floor' }, '未知的牆面'],
  [{ x: NaN }, '位置無效'],
  [{ w: 0.09 }, '區塊至少 10 公分'],
  [{ w: 0.1 }, true],
  [{ x: 2.2 }, '超出牆面範圍'],
  [{ x: -1, y: 0.5 }, '不能蓋到窗戶'],
  [{ x: -1, y: 0.36 }, true],
  [{ x: 0.2, y: 1 }, true],
  [{ x: 0.19, y: 1 }, '不能蓋到窗戶'],
  [{ wall: 'right' }, '不能蓋到門'],
])('a patch with %j: %p', (change, verdict) => {
  const layout = standard()
  expect(canPlacePatch(layout, { wall: 'front', ...square, ...change })).toBe(verdict)
})

test('a patch stays under the lower end of the roof line above it', () => {
  const layout = createEmptyLayout([], true, { type: 'attic' })
  // The roof falls by 1.7 m over 2.25 m: at the patch's right edge, x = 1.25, it is 2.0556 m high.
  const patch = { wall: 'front', x: 1, y: 0, w: 0.5, h: 2.0555 }
  expect(canPlacePatch(layout, patch)).toBe(true)
  // About 1 cm above the roof line at the right edge. The left edge, nearer the ridge, would still
  // have had room.
  expect(canPlacePatch(layout, { ...patch, h: 2.0656 })).toBe('會超出斜屋頂')
})

test('stored patches stay as they are, edited ones have their edges moved to the grid', () => {
  // normPatch gets no layout, so the room is set up beforehand and the result is not needed.
  standard()
  const raw = { wall: 'front', x: 0.01, y: 0, w: 0.15, h: 0.2 }
  const paint = { material: 'latex', color: 'warm' }
  expect(normPatch(raw)).toEqual({ ...raw, ...paint })
  // The edges -0.065 and 0.085 go to -0.06 and 0.09, which keeps the width and moves the middle to
  // 0.015.
  const edited = normPatch(raw, { keepGrid: false })
  expect(edited).toEqual({ ...raw, ...paint, x: 0.015 })
  expect(normPatch(edited)).toEqual(edited)
  // valueOf is inherited by every object, so a plain lookup would take it for a material. Each bad
  // value gives way to its default, and the good colour stays.
  expect(normPatch({ ...raw, asset: 'a b', material: 'valueOf', color: 'navy' })).toEqual({
    ...raw,
    ...paint,
    color: 'navy',
  })
  expect(normPatch({ ...raw, asset: 'photo', fit: 'tile' })).toEqual({
    ...raw,
    asset: 'photo',
    fit: 'cover',
  })
})

test('a layout can hold up to sixty patches', () => {
  const layout = standard()
  // Patches may overlap, so all sixty can lie on the same spot.
  for (let i = 0; i < 60; i++) expect(addPatch(layout, 'back', square).ok).toBe(true)
  // The limit is reported before the unknown wall.
  expect(addPatch(layout, 'nowhere', square)).toEqual({ ok: false, reason: '牆面區塊最多 60 個' })
})

test('patches change place, look and order', () => {
  const layout = standard()
  addPatch(layout, 'back', square)
  addPatch(layout, 'back', square, { asset: 'photo', fit: 'stretch' })
  const change = (id: string, changes: unknown) => {
    const result = updatePatch(layout, id, changes)
    return result.ok ? result.patch : result.reason
  }
  expect(change('w9', {})).toBe('找不到牆面區塊')
  expect(change('w1', 'red')).toBe('格式不對')
  expect(change('w1', { fit: 'stretch' })).toBe('只有圖片區塊有填法')
  expect(change('w1', { color: null })).toBe('未知的牆面顏色')
  // A null x keeps the old position, unlike the null colour above.
  expect(change('w1', { material: 'brick', x: null })).toMatchObject({ material: 'brick', x: 1 })
  expect(change('w2', { fit: 'tile' })).toBe('未知的填法')
  expect(change('w2', { asset: null })).toBe('圖片無效')
  // Together with a new image an unknown fit becomes 'cover'; on its own, as above, it is refused.
  expect(change('w2', { asset: 'other', fit: 'tile' })).toMatchObject({ fit: 'cover' })
  // Painting an image patch must leave neither `asset` nor `fit` behind.
  expect(change('w2', { color: 'navy' })).toEqual({
    id: 'w2',
    wall: 'back',
    ...square,
    material: 'latex',
    color: 'navy',
  })
  const order = () => layout.patches?.map(({ id }) => id)
  expect(reorderPatch(layout, 'w1', 'middle')).toMatchObject({ reason: '只能移到最上或最下' })
  reorderPatch(layout, 'w1', 'top')
  expect(order()).toEqual(['w2', 'w1'])
  reorderPatch(layout, 'w1', 'bottom')
  expect(order()).toEqual(['w1', 'w2'])
  removePatch(layout, 'w1')
  expect(order()).toEqual(['w2'])
})

test('a whole wall is covered around its openings', () => {
  const layout = standard()
  expect(wholeWallRects('ceiling', layout)).toEqual([])
  expect(wholeWallRects('back', layout)).toEqual([{ x: 0, y: 0, w: 4.8, h: 2.5 }])
  // Two strips of full height beside the window, then one piece below it and one above.
  expect(wholeWallRects('front', layout)).toEqual([
    { x: -2.175, y: 0, w: 0.45, h: 2.5 },
    { x: 1.175, y: 0, w: 2.45, h: 2.5 },
    { x: -1, y: 0, w: 1.9, h: 0.86 },
    { x: -1, y: 2.26, w: 1.9, h: 0.24 },
  ])
})

test('under a roof, every piece that covers a wall is a valid patch', () => {
  const layout = createEmptyLayout([], true, { type: 'attic' })
  const rects = wholeWallRects('front', layout)
  expect(rects.length).toBeGreaterThan(18)
  // Narrow pieces follow the slope in steps; a wide one would have to stop at its lower end and
  // leave a large gap.
  expect(Math.max(...rects.map(({ w }) => w))).toBeLessThanOrEqual(0.26)
  for (const rect of rects) {
    expect(canPlacePatch(layout, { wall: 'front', ...rect })).toBe(true)
  }
  const covered = rects.reduce((sum, { w, h }) => sum + w * h, 0)
  // A rectangle up to 1.3 m, the gable above it, less 1.1 for the opening: 8.575 in all. The
  // pieces must cover over 94% of that, about 8.06, but never the whole, since their flat tops
  // stay under the slope.
  const wall = 4.5 * 1.3 + (4.5 * 1.7) / 2 - 1.1
  expect(covered).toBeGreaterThan(wall * 0.94)
  expect(covered).toBeLessThan(wall)
  expect(wholeWallRects('left', layout)).toHaveLength(1)
})
