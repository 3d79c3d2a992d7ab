/*
 * Exercises furniture from raw fields to finished edits: normalising, placing, moving with riders,
 * resizing, removing, and a round trip through the stored form. Most tests build a small scene and
 * compare the exact refusal text, which shows which rule stopped an item and not merely that one
 * did. Ids follow the order of placement, so f1 is the first item added to a layout.
 */
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { createEmptyLayout, layoutBlocked } from '@/lib/cabinet/model/emptyLayout'
import {
  furnitureCabinetConflicts,
  removeFurniture,
  resizeFurniture,
  rotateFurniture,
  setFurniture,
  setFurnitureAsset,
} from '@/lib/cabinet/model/furnitureEdits'
import {
  customSize,
  customSizeForAspect,
  furnitureBox,
  getFurniture,
} from '@/lib/cabinet/model/furnitureGeometry'
import {
  canPlaceFurniture,
  moveFurniture,
  normFurniture,
  placeFurniture,
} from '@/lib/cabinet/model/furniturePlacement'
import type { CabinetLayout } from '@/lib/cabinet/model/layout'
import { deserialize, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'

/**
 * The explicit null makes the default room current again, whichever room an earlier test entered.
 */
const standard = () => createEmptyLayout(layoutBlocked(), true, null)

/**
 * Gives true or the reason for refusal, so that a table row can hold either as its verdict.
 */
const add = (layout: CabinetLayout, type: string, place: object) => {
  const result = placeFurniture(layout, type, place)
  return result.ok || result.reason
}

// Positions are rounded to hundredths and angles to steps of 15 degrees within one turn: 100
// becomes 105, and -15 becomes 345. An unusable angle falls back to 0, but an unusable position
// rejects the item. Level 0 is dropped from the result, and level 1 is rejected because the
// default room has no mezzanine.
test.each([
  [
    { x: 0.123, z: 0.125, rot: 100 },
    { x: 0.12, z: 0.13, rot: 105 },
  ],
  [
    { x: -0.001, z: 1, rot: -15 },
    { x: 0, z: 1, rot: 345 },
  ],
  [
    { x: 1, z: 1, rot: 1e308 },
    { x: 1, z: 1, rot: 300 },
  ],
  [
    { x: 1, z: 1, rot: 'half' },
    { x: 1, z: 1, rot: 0 },
  ],
  [
    { x: 1, z: 1, level: 0 },
    { x: 1, z: 1, rot: 0 },
  ],
  [{ x: 1, z: 1, level: 1 }, null],
  [{ x: 1, z: '1' }, null],
  [null, null],
])('the fields of a chair: %j become %j', (raw, item) => {
  // Called only to make the default room current; the layout itself isn't used.
  createEmptyLayout([], true, null)
  expect(normFurniture('chair', raw)).toEqual(item && { type: 'chair', ...item })
})

test('picture items take their shape from the picture and their size from their type', () => {
  expect(customSize('custom_rug', 4, 2)).toEqual([3.6, 1.8])
  // The long side is raised from 0.3 to 0.6, a factor of 2. The short one would become 0.04 and is
  // lifted to the minimum of 0.05, so very narrow shapes are not kept exactly.
  expect(customSize('custom_rug', 0.3, 0.02)).toEqual([0.6, 0.05])
  expect(customSize('custom_rug', 0.3)).toEqual([1.6, 1.6])
  // Scaling so small a number up overflows to infinity, so the default size is used.
  expect(customSize('custom_rug', 5e-324, 5e-324)).toEqual([1.6, 1.6])
  expect(customSize('custom_art', 1, 100)).toEqual([0.05, 2.4])
  expect(customSizeForAspect('custom_art', 2, 1)).toEqual([1, 0.5])
  expect(customSizeForAspect('custom_art', 0.5)).toEqual([0.3, 0.6])
  expect(customSizeForAspect('custom_art', 0)).toEqual([0.6, 0.6])
})

// Each row is tried against the same scene: a chair, a desk and a cabinet. The name 'constructor'
// is one that plain objects inherit, so it shows that types are looked up among own keys. The two
// lamps near the desk's edge differ by 1 cm, which pins down where the desktop ends.
test.each([
  ['an unknown type', 'constructor', { x: 0, z: 2 }, '未知的家具'],
  ['no position', 'chair', {}, '位置無效'],
  ['through a wall', 'chair', { x: 2.3, z: 2 }, '超出房間範圍'],
  ['in front of the door', 'chair', { x: 2, z: 3 }, '門前要留開門的空間'],
  ['a rug in front of the door', 'rug_stripe', { x: 1.5, z: 2.9 }, true],
  ['in the curtain', 'chair', { x: -2.1, z: 0.3 }, '會擋到窗簾'],
  ['into a chair', 'bed', { x: 0, z: 2 }, '與辦公椅重疊'],
  ['a rug under a chair', 'rug_round', { x: 0, z: 2 }, true],
  ['into a cabinet', 'chair', { x: 0.2, z: 3.6 }, '與櫃體相撞'],
  ['a lamp on the floor', 'tablelamp', { x: -1, z: 2 }, '檯燈要放在桌面或床頭櫃上'],
  ['a lamp over the edge', 'tablelamp', { x: -1.88, z: 2.5 }, '檯燈要放在桌面或床頭櫃上'],
  ['a lamp at the edge', 'tablelamp', { x: -1.89, z: 2.5 }, true],
  ['a picture over the window', 'art_a', { wall: 'front', x: -1, y: 1 }, '這裡是窗戶，不能掛'],
  ['a picture above the wall’s top', 'art_a', { wall: 'left', x: 0, y: 1.9 }, '超出牆面範圍'],
  ['a picture behind the desk', 'art_a', { wall: 'left', x: -0.5, y: 0.5 }, '與書桌相撞'],
  ['a picture above the desk', 'art_a', { wall: 'left', x: -0.5, y: 1 }, true],
  ['a poster without a picture', 'custom_poster', { wall: 'left', x: 0, y: 1 }, '位置無效'],
])('placing furniture: %s', (_case, type, place, verdict) => {
  const layout = standard()
  expect(add(layout, 'chair', { x: 0, z: 2 })).toBe(true)
  expect(add(layout, 'desk', { x: -2.08, z: 2.5 })).toBe(true)
  expect(placeCabinet(layout, 'cube', 5, 0, 'white', true, 'back').ok).toBe(true)
  expect(add(layout, type, place)).toBe(verdict)
})

test('rugs do not overlap, and nothing stands in a column', () => {
  const layout = createEmptyLayout([], true, { type: 'pillar' })
  expect(add(layout, 'rug_round', { x: 0, z: 2 })).toBe(true)
  expect(add(layout, 'rug_round', { x: 0.5, z: 2 })).toBe('地毯之間不能重疊')
  // Rugs may lie under chairs, but a column stops them too.
  expect(add(layout, 'rug_diamond', { x: -1.55, z: 3.2 })).toBe('會擋到柱子')
})

test('a mezzanine is a floor of its own', () => {
  const layout = createEmptyLayout([], true, { type: 'loft' })
  expect(add(layout, 'bed', { x: -1.2, z: 3.8, level: 1 })).toBe(true)
  expect(add(layout, 'bed', { x: 1.2, z: 3.8 })).toBe(true)
  expect(add(layout, 'chair', { x: -1.2, z: 2.7, level: 1 })).toBe('超出夾層樓板')
  expect(add(layout, 'chair', { x: 1.2, z: 1.3 })).toBe('樓梯前要留走道')
  const [up] = layout.furniture
  // The upper bed's box starts at the top of the mezzanine floor, not at 0.
  expect(up && furnitureBox(layout, up).y0).toBe(2.6)
  const chair = { type: 'chair', x: 0, z: 2 } as const
  expect(canPlaceFurniture(standard(), { ...chair, level: 1 })).toBe('這個房間沒有夾層')
  // The ground floor is expressed by leaving the level out, so an explicit 0 is refused here,
  // although normFurniture would drop it.
  expect(canPlaceFurniture(standard(), { ...chair, level: 0 })).toBe('位置無效')
})

test('a desk takes its lamps along, or stays where it is', () => {
  const layout = standard()
  add(layout, 'diningtable', { x: 0, z: 2 })
  add(layout, 'desklamp', { x: 0.1, z: 2.3 })
  add(layout, 'desklamp', { x: -0.1, z: 2.3 })
  // Neighbouring lamps pass over each other's old places.
  expect(moveFurniture(layout, 'f1', { x: 0.2 }).ok).toBe(true)
  // Both lamps shift by the table's 0.2, which puts f3 exactly where f2 stood.
  expect(getFurniture(layout, 'f2')).toMatchObject({ x: 0.3, z: 2.3 })
  expect(getFurniture(layout, 'f3')).toMatchObject({ x: 0.1, z: 2.3 })
  // Turning the table leaves the lamps' places and angles alone.
  expect(rotateFurniture(layout, 'f1', 1).ok).toBe(true)
  expect(getFurniture(layout, 'f2')).toMatchObject({ x: 0.3, rot: 0 })

  add(layout, 'plantshelf', { wall: 'back', x: -0.2, y: 0.8 })
  const before = JSON.stringify(layout)
  // The table moves by 1.54, which would take its lamps from z 2.3 to 3.84, into the shelf on the
  // back wall.
  expect(moveFurniture(layout, 'f1', { z: 3.54, rot: 0 })).toEqual({
    ok: false,
    reason: '上面的桌燈跟著移過去會放不下',
  })
  // A refused move must not leave the table or some of its lamps shifted.
  expect(JSON.stringify(layout)).toBe(before)
  // The count includes the table itself: one table and two lamps.
  expect(removeFurniture(layout, 'f1')).toMatchObject({ removed: 3 })
  expect(layout.furniture.map(({ id }) => id)).toEqual(['f4'])
})

test('a lamp that was moved to a newer table is still on it when the layout is read', () => {
  const layout = standard()
  add(layout, 'nightstand', { x: 0, z: 2 })
  add(layout, 'tablelamp', { x: 0, z: 2 })
  add(layout, 'sidetable', { x: 1, z: 2 })
  // The lamp now stands on f3, which comes after it in the list, so reading items strictly in list
  // order would meet the lamp before its table.
  expect(moveFurniture(layout, 'f2', { x: 1 }).ok).toBe(true)
  const stats: ReadStats = {}
  const read = deserialize(serialize(layout), stats, layoutBlocked())
  expect(stats.dropped).toBe(0)
  expect(read).toEqual(layout)
})

test('picture items change size and picture in place', () => {
  const layout = standard()
  const art = { wall: 'left', x: -1.7, y: 0.2, asset: 'first', w: 0.3, h: 0.6 }
  expect(add(layout, 'custom_art', art)).toBe(true)
  // The middle at 0.2 + 0.3 = 0.5 is too low for a height of 1.2, so it rises to 0.605. The lower
  // edge is then 0.005, rounded to 0.01.
  expect(resizeFurniture(layout, 'f1', { w: 0.5, h: 1.2 })).toMatchObject({
    furniture: { w: 0.6, h: 1.2, x: -1.69, y: 0.01 },
  })
  expect(resizeFurniture(layout, 'f1', 0)).toMatchObject({ reason: '尺寸必須是正數' })
  expect(setFurnitureAsset(layout, 'f1', 'a b')).toMatchObject({ reason: '圖片無效' })
  // An aspect of -1 counts as 1. The picture becomes 1.2 by 1.2, and around x -1.69 that is too
  // wide for the wall.
  expect(setFurnitureAsset(layout, 'f1', 'next', -1)).toMatchObject({ reason: '超出牆面範圍' })
  moveFurniture(layout, 'f1', { x: 0 })
  // The long side stays 1.2 but changes from height to width.
  expect(setFurnitureAsset(layout, 'f1', 'next', 2)).toMatchObject({
    furniture: { asset: 'next', w: 1.2, h: 0.6 },
  })
  expect(rotateFurniture(layout, 'f1', 1)).toMatchObject({ reason: '這件家具不能旋轉' })
  expect(add(layout, 'sofa', { x: 0, z: 2 })).toBe(true)
  expect(rotateFurniture(layout, 'f2', -1)).toMatchObject({ furniture: { rot: 345 } })
  expect(resizeFurniture(layout, 'f2', 1)).toMatchObject({ reason: '這件家具不能調大小' })
})

test('a whole set of furniture is placed as far as it fits', () => {
  const layout = standard()
  placeCabinet(layout, 'cube', 5, 0, 'white', true, 'back')
  const chair = { type: 'chair', x: 0.2, z: 3.6 }
  // The second chair overlaps the first and 7 is no record, so one chair is compared and the
  // cabinet is listed once.
  expect(furnitureCabinetConflicts(layout, [chair, { ...chair, x: 0.1 }, 7])).toEqual([
    { wall: 'back', id: 'c1' },
  ])
  expect(furnitureCabinetConflicts(layout, [{ type: 'rug_round', x: 0, z: 2.9 }])).toEqual([])
  // Of three records, the second wants the first one's place and the third is null.
  expect(setFurniture(layout, [{ ...chair, z: 2 }, { ...chair, z: 2 }, null])).toBe(1)
})
