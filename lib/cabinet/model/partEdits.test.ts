/*
 * Checks the rules for placing, removing, resizing, rotating and moving parts on real layouts,
 * without mocks. Each test starts from a fresh room of two cabinets and compares refusals by their
 * exact text. Some tests also compare the whole layout as text, before and after an edit or after
 * writing and reading it, so that a part which was lost or shifted shows up. Ids follow the order
 * of placing, and several tests rely on that by naming p1 or c2 directly.
 */
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { createEmptyLayout } from '@/lib/cabinet/model/emptyLayout'
import { deserialize, type ReadStats } from '@/lib/cabinet/model/layoutReader'
import { serialize } from '@/lib/cabinet/model/layoutWriter'
import { movePart, removePart, resizePart, rotatePart } from '@/lib/cabinet/model/partEdits'
import { partBaseY, partDescendants } from '@/lib/cabinet/model/partGeometry'
import { canPlacePart, placePart, resolvePartPlacement } from '@/lib/cabinet/model/partPlacement'
import type { PartTypeId } from '@/lib/cabinet/model/partTypes'
import { placeShelf, surfaceTop } from '@/lib/cabinet/model/shelves'

/** A wide cabinet without shelves (c1) beside a tall one with three (c2). */
function room() {
  const layout = createEmptyLayout([], true, null)
  placeCabinet(layout, 'big', 4, 0, 'white', false, 'back')
  placeCabinet(layout, 'glasstower', 6, 0, 'white', true, 'back')
  const [wide, tall] = layout.cabinets
  if (!wide || !tall) throw new Error('no cabinets')
  // Places a part on surface 0 of c1 and throws the reason if it is refused, so that a test never
  // goes on with a setup it didn't get. The first part of a room becomes p1, the second p2.
  const put = (type: PartTypeId, x: number, z: number, on: string | null = null, rot = 0) => {
    const result = placePart(layout, wide.id, type, 0, x, z, rot, on)
    if (!result.ok) throw new Error(result.reason)
    return result.part
  }
  return { layout, wide, tall, put }
}

/**
 * The reason when a shelf limits the height. movePart puts the same text in brackets when a rider
 * doesn't fit, so both expectations are built from it.
 */
const SHELF_LOW = '高度放不下：上方層板太低（先把上面的層板移高或拆掉）'

test.each([
  ['a missing cabinet', ['c9', 'block', 0, 0.4, 0.2], '找不到櫃體'],
  ['an unknown type', ['c1', 'constructor', 0, 0.4, 0.2], '未知的零件型號'],
  ['a missing shelf', ['c1', 'block', 3, 0.4, 0.2], '承載面不存在'],
  ['no position', ['c1', 'block', 0, NaN, 0.2], '位置無效'],
  ['rotated by 360 degrees', ['c1', 'block', 0, 0.4, 0.2, 360], '角度必須是 15 度的倍數（0–345）'],
  ['the largest rotation', ['c1', 'block', 0, 0.4, 0.2, 345], true],
  ['a type that can’t rotate', ['c1', 'figcase', 0, 0.4, 0.2, 15], '這個零件不能旋轉'],
  ['at the side limit', ['c1', 'block', 0, 0.058, 0.2], true],
  ['past the side limit', ['c1', 'block', 0, 0.0578, 0.2], '超出櫃內範圍'],
  ['over the front', ['c1', 'block', 0, 0.4, 0.34], true],
  ['into the back', ['c1', 'block', 0, 0.4, 0.07], '超出櫃內範圍'],
  ['under a shelf', ['c2', 'columnstand', 8, 0.2, 0.15], true],
  ['a light on a stand', ['c1', 'puck', 0, 0.4, 0.2, 0, 'p1'], '吊頂燈具不能疊在展示架上'],
  ['a missing host', ['c1', 'block', 0, 0.4, 0.2, 0, 'p9'], '宿主展示架不存在'],
  ['a host without tops', ['c1', 'block', 0, 0.4, 0.2, 0, 'p2'], '這個展示架不能承載東西'],
  ['within the top’s slack', ['c1', 'block', 0, 0.46009, 0.2, 0, 'p1'], true],
  ['beside the top', ['c1', 'block', 0, 0.4602, 0.2, 0, 'p1'], '中心點不在宿主的頂面上'],
] as const)('placing a part: %s', (_case, [cabinet, type, surface, x, z, rot, host], verdict) => {
  // The rows refer to these two by id: the block is p1 and the cloche p2, while p9 names nothing.
  const { layout, put } = room()
  put('block', 0.4, 0.2)
  put('cloche', 0.6, 0.2)
  expect(canPlacePart(layout, cabinet, type, surface, x, z, rot, host)).toBe(verdict)
})

test('headroom ends at the shelf above, or at the top of the interior', () => {
  const { layout, wide } = room()
  const { y1 } = CABINET_TYPES[wide.type].inner
  expect(placeShelf(layout, wide.id, 4).ok).toBe(true)
  expect(canPlacePart(layout, wide.id, 'cube15', 0, 0.4, 0.2)).toBe(true)
  expect(canPlacePart(layout, wide.id, 'robostand', 0, 0.4, 0.2)).toBe(SHELF_LOW)
  placeShelf(layout, wide.id, 14)
  // The next check needs a gap of less than 0.1 above shelf 14. With no shelf higher up, the
  // reason names the cabinet's height instead of a shelf.
  expect(y1 - surfaceTop(wide, 14)).toBeLessThan(0.1)
  expect(canPlacePart(layout, wide.id, 'cube10', 14, 0.4, 0.2)).toBe('高度放不下：櫃內不夠高')
  // A hanging light drops the proposed host here, whereas canPlacePart refuses one. Its base is
  // measured from above: 0.194 under shelf 4 less its own height of 0.012 gives 0.182.
  const light = resolvePartPlacement(layout, wide.id, 'puck', 0, 0.4, 0.2, 0, 'p1')
  expect(light).toMatchObject({ ok: true, on: null, baseY: expect.closeTo(0.194 - 0.012) })
})

test('a proposed position is moved to the nearest valid one', () => {
  const { layout, wide, put } = room()
  const place = (type: PartTypeId, x: number, host: string | null = null, out?: Set<string>) =>
    resolvePartPlacement(layout, wide.id, type, 0, x, 0.2, 0, host, out)
  // x goes to the nearest hundredth, but the side limit wins over that grid: -3 ends at 0.058, not
  // at 0.06.
  expect(place('block', 0.406)).toMatchObject({ x: 0.41, z: 0.2, on: null, ok: true })
  expect(place('block', -3)).toMatchObject({ x: 0.058, ok: true })
  const host = put('step2', 0.4, 0.2)
  expect(place('plate', 0.9, host.id)).toMatchObject({ x: 0.55, on: host.id, ok: true })
  const itself = new Set([host.id])
  expect(place('plate', 0.4, host.id, itself)?.reason).toBe('不能疊在自己或自己上面的展示架上')
  // No position can fit a part larger than the interior, so x and z come back as proposed, with a
  // reason. An unknown type gives null instead of a result with a reason.
  expect(resolvePartPlacement(layout, 'c2', 'step5', 0, 5, 5, 45)).toMatchObject({
    x: 5,
    z: 5,
    ok: false,
    reason: '零件比櫃內空間大',
  })
  expect(resolvePartPlacement(layout, wide.id, 'valueOf', 0, 0, 0)).toBeNull()
})

test('standees need a photo and a size, and only they can be resized', () => {
  const { layout, wide, put } = room()
  const stand = (extra: object | null) =>
    placePart(layout, wide.id, 'standee', 0, 0.4, 0.2, 0, null, extra)
  const refused = { ok: false, reason: '立牌缺少照片或尺寸不合法' }
  expect(stand(null)).toEqual(refused)
  expect(stand({ asset: '', pw: 0.1, ph: 0.1 })).toEqual(refused)
  expect(stand({ asset: 'a', pw: 0.7, ph: 0.1 })).toEqual(refused)
  // A size that misses a limit by a rounding error passes and is stored with four decimals, so
  // 0.0199999995 becomes 0.02, while 0.0199 is refused below. The refused attempts above use up no
  // id, which is why this standee is p1.
  expect(stand({ asset: 'a', pw: 0.0199999995, ph: 0.1 })).toMatchObject({ part: { pw: 0.02 } })
  const block = put('block', 0.4, 0.2)
  expect(resizePart(layout, wide.id, 'p1', 0.6000000005, 0.1)).toMatchObject({ part: { pw: 0.6 } })
  expect(resizePart(layout, wide.id, 'p1', 0.0199, 0.1).ok).toBe(false)
  expect(resizePart(layout, wide.id, block.id, 0.1, 0.1)).toMatchObject({
    reason: '只有照片立牌能改尺寸',
  })
})

test('parts that stood on a removed part come down onto its host', () => {
  const { layout, wide, put } = room()
  const bottom = put('cube15', 0.4, 0.2)
  const middle = put('plate', 0.4, 0.2, bottom.id)
  const top = put('plate', 0.42, 0.2, middle.id)
  expect(partDescendants(wide, bottom)).toEqual([middle, top])
  // The surface lies at 0.018, the cube adds 0.15 and the lower plate 0.01, 0.178 in all.
  // toBeCloseTo allows less than 0.005 by default, so leaving out the plate would be noticed.
  expect(partBaseY(wide, top)).toBeCloseTo(0.018 + 0.15 + 0.01)
  expect(removePart(layout, wide.id, middle.id).ok).toBe(true)
  expect(top.on).toBe(bottom.id)
  expect(removePart(layout, wide.id, bottom.id).ok).toBe(true)
  // The key itself has to be gone; null or undefined in it would fail here.
  expect(top).not.toHaveProperty('on')
  expect(top.x).toBe(0.42)
})

test('rotating a part also rotates the stack on it', () => {
  const { layout, wide, put } = room()
  const host = put('step2', 0.4, 0.2)
  const rider = put('plate', 0.5, 0.2, host.id)
  // Six steps are 90 degrees, which turn the rider's offset of 0.1 along x into 0.1 along z.
  // Eighteen more bring the host to 360, which counts as 0, and the rider back to its first place.
  expect(rotatePart(layout, wide.id, host.id, 6).ok).toBe(true)
  expect(rider).toMatchObject({ x: 0.4, z: 0.3, rot: 90 })
  expect(rotatePart(layout, wide.id, host.id, 18).ok).toBe(true)
  expect(rider).toMatchObject({ x: 0.5, z: 0.2, rot: 0 })

  // A quarter turn swings the upper part from 0.14 beside its host to 0.14 in front of it, past
  // the front limit.
  const atFront = put('step2', 0.4, 0.29)
  put('step2', 0.54, 0.29, atFront.id)
  expect(rotatePart(layout, wide.id, atFront.id, 6)).toEqual({
    ok: false,
    reason: '上面的展示架轉了會超出櫃內範圍',
  })
  // The host alone could have turned, so this shows that nothing is written before the whole stack
  // fits.
  expect(atFront.rot).toBe(0)
})

test('a rotated stack stays together, even if one of its parts can’t rotate', () => {
  const { layout, wide, put } = room()
  const plate = put('plate', 0.4, 0.2)
  const cover = put('figcase', 0.4, 0.2, plate.id)
  const rider = put('baseplate', 0.49, 0.29, cover.id)
  // The rider's offset of 0.09 and 0.09 turned by 45 degrees gives 0 and about 0.127, so it would
  // land at z 0.327. The cover keeps its rotation of 0 and its top ends at 0.3, so the rider is
  // pulled back to 0.3.
  expect(rotatePart(layout, wide.id, plate.id, 3).ok).toBe(true)
  expect(rider).toMatchObject({ x: 0.4, z: 0.3, on: cover.id })
  const written = serialize(layout)
  const stats: ReadStats = {}
  expect(serialize(deserialize(written, stats))).toEqual(written)
  expect(stats.dropped).toBe(0)
})

test('a part that is accepted at the very edge is still accepted when it is read', () => {
  const { layout, wide, put } = room()
  const host = put('block', 0.5, 0.2)
  // Both lie just within the slack, and would be rounded out of it.
  placePart(layout, wide.id, 'block', 0, 0.56009, 0.2, 0, host.id)
  placePart(layout, wide.id, 'step2', 0, 0.637186, 0.2, 30)
  const written = serialize(layout)
  expect(serialize(deserialize(written))).toEqual(written)
})

test('a rider that fits neither in height nor in width is refused for its height', () => {
  const { layout, wide, tall, put } = room()
  const host = put('cube15', 0.4, 0.2)
  put('uprightback', 0.47, 0.2, host.id)
  expect(movePart(layout, wide.id, host.id, tall.id, 0, 0.3, 0.2)).toMatchObject({
    reason: `上面疊的展示架在新位置放不下（${SHELF_LOW}）`,
  })
})

test('a stack moves as one, or not at all', () => {
  const { layout, wide, tall, put } = room()
  const host = put('cube15', 0.4, 0.2)
  const rider = put('cube15', 0.42, 0.2, host.id)
  const before = JSON.stringify(layout)
  expect(movePart(layout, wide.id, host.id, tall.id, 8, 0.2, 0.2)).toMatchObject({ ok: true })
  expect(wide.parts).toEqual([])
  expect(tall.parts).toEqual([host, rider])
  expect(rider).toMatchObject({ surface: 8, x: 0.22, on: host.id })
  expect(movePart(layout, tall.id, host.id, wide.id, 0, 0.4, 0.2)).toMatchObject({ cabId: 'c1' })
  // Comparing text also covers the order of parts and keys, and digits that a rounding error would
  // add to 0.42.
  expect(JSON.stringify(layout)).toBe(before)

  // This shelf leaves room for the lower cube but not for the one on it, so the move only fails
  // once the rider is checked.
  placeShelf(layout, wide.id, 6)
  const shelved = JSON.stringify(layout)
  expect(movePart(layout, wide.id, host.id, wide.id, 0, 0.5, 0.2)).toEqual({
    ok: false,
    reason: `上面疊的展示架在新位置放不下（${SHELF_LOW}）`,
  })
  expect(movePart(layout, wide.id, host.id, wide.id, 0, 0.4, 0.2, rider.id)).toMatchObject({
    reason: '不能疊在自己或自己上面的展示架上',
  })
  expect(JSON.stringify(layout)).toBe(shelved)
})
