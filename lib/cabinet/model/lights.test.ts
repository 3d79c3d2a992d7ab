/*
 * Checks light settings from single values up to the light sources given to the renderer. The
 * first tests call the normalising and aiming functions on plain values or on a part without a
 * layout. The later ones build a lit cabinet with litRoom(), change it through the setters and
 * look at the stored fields or at the sources that allocatePartLights() hands out.
 */
import { placeCabinet } from '@/lib/cabinet/model/cabinetPlacement'
import { createEmptyLayout } from '@/lib/cabinet/model/emptyLayout'
import { placeFurniture } from '@/lib/cabinet/model/furniturePlacement'
import type { LayoutPart, LightFields } from '@/lib/cabinet/model/layout'
import {
  aimFromCabDir,
  setCabinetLight,
  setFurnitureLight,
  setPartAim,
  setPartLight,
} from '@/lib/cabinet/model/lightEdits'
import {
  aimDirCab,
  applyLightPatch,
  lightSettings,
  normAim,
  normBrightness,
  normKelvin,
  partAims,
} from '@/lib/cabinet/model/lights'
import { allocatePartLights, kelvinToHex } from '@/lib/cabinet/model/lightSources'
import { placePart } from '@/lib/cabinet/model/partPlacement'

const part = (fields: Partial<LayoutPart>): LayoutPart => ({
  id: 'p1',
  type: 'spotlamp',
  surface: 0,
  x: 0.2,
  z: 0.2,
  rot: 0,
  ...fields,
})

test('settings are limited to their ranges and rounded to their steps', () => {
  // Steps are 0.05 for brightness and 100 for kelvin. Text isn't converted: '1' gives null.
  expect([1.03, -1, 3, 0.333, '1'].map(normBrightness)).toEqual([1.05, 0, 2, 0.35, null])
  expect([2650, 3333, 3350, 7000, NaN].map(normKelvin)).toEqual([2700, 3300, 3400, 6500, null])
})

// The largest tilt depends on the type: 35 for the minidown, 75 for the spotlamp. Azim wraps
// around, so -90 becomes 270, and 359.6 rounds to 360, which is 0. A null stands for straight
// down, for an invalid aim and for a part that can't be aimed.
test.each([
  ['minidown', { tilt: 50, azim: -90 }, { tilt: 35, azim: 270 }],
  ['spotlamp', { tilt: 90, azim: 359.6 }, { tilt: 75, azim: 0 }],
  ['spotlamp', { tilt: 0.4, azim: 10 }, null],
  ['spotlamp', { tilt: '9', azim: 10 }, null],
  ['puck', { tilt: 20, azim: 10 }, null],
])('%s: aim %j becomes %j', (type, aim, expected) => expect(normAim(type, aim)).toEqual(expected))

test.each([
  ['warm', '設定格式不對'],
  [{ brightness: null }, '亮度必須是數字'],
  [{ brightness: 0.5, kelvin: 'warm' }, '色溫必須是數字或 null'],
])('the invalid settings %j change nothing', (patch, reason) => {
  const target: LightFields = { brightness: 0.4, kelvin: 3000 }
  expect(applyLightPatch(target, patch)).toBe(reason)
  expect(target).toEqual({ brightness: 0.4, kelvin: 3000 })
})

test('default settings are not stored', () => {
  const target: LightFields = { brightness: 0.4, kelvin: 3000 }
  // 1.01 rounds to 1, the default, so the key is removed instead of being set.
  expect(applyLightPatch(target, { brightness: 1.01 })).toBe(true)
  expect(target).toEqual({ kelvin: 3000 })
  expect(applyLightPatch(target, { kelvin: null })).toBe(true)
  expect(target).toEqual({})
  expect(lightSettings(target)).toEqual({ brightness: 1, kelvin: null, aim: null })
})

test('a direction in the cabinet gives the aim that points there', () => {
  for (const rot of [0, 45, 270]) {
    // Going to a direction and back must cancel the part's rotation, whatever it is.
    const spot = part({ rot, aim: { tilt: 40, azim: 130 } })
    expect(aimFromCabDir(spot, aimDirCab(spot))).toEqual({ tilt: 40, azim: 130 })
  }
  expect(aimDirCab(part({ rot: 90, aim: { tilt: 30, azim: 90 } }))).toEqual([
    expect.closeTo(0),
    expect.closeTo(-Math.cos(Math.PI / 6)),
    expect.closeTo(0.5),
  ])
  expect(aimFromCabDir(part({}), [0, -1, 0])).toBeNull()
  expect(aimFromCabDir(part({}), [0, 0, 0])).toBeNull()
})

/** A cabinet with two point lights, a spot with three heads and a part without light. */
function litRoom() {
  const layout = createEmptyLayout([], true, null)
  placeCabinet(layout, 'big', 5, 0, 'white', false, 'back')
  for (const type of ['puck', 'tracklight', 'plate', 'glowbase']) {
    // Later tests address the parts as p1 to p4; a refused one would shift the ids after it.
    expect(placePart(layout, 'c1', type, 0, 0.4, 0.2).ok).toBe(true)
  }
  return layout
}

test('heads are aimed one by one or together', () => {
  const layout = litRoom()
  const aim = { tilt: 20, azim: 90 }
  // This is the part inside the layout, not a copy, so it shows each of the changes below.
  const track = layout.cabinets[0]?.parts[1]
  expect(setPartAim(layout, 'c1', 'p1', aim)).toMatchObject({ reason: '這個零件不是投射燈' })
  expect(setPartAim(layout, 'c1', 'p2', aim, 3)).toMatchObject({ reason: '燈頭索引要是 0–2' })
  expect(setPartAim(layout, 'c1', 'p2', { tilt: 1 })).toMatchObject({
    reason: '方向格式不對（要 { tilt, azim }）',
  })
  setPartAim(layout, 'c1', 'p2', aim, 1)
  expect(track?.aims).toEqual([null, aim, null])
  setPartAim(layout, 'c1', 'p2', aim)
  expect(track?.aims).toEqual([aim, aim, aim])
  setPartAim(layout, 'c1', 'p2', { tilt: 0.4, azim: 0 })
  expect(track).not.toHaveProperty('aims')
  // A stored list that is too short is filled up with null to one entry per head.
  expect(partAims(part({ type: 'tracklight', aims: [aim] }))).toEqual([aim, null, null])
})

test('only lights take light settings; every cabinet does', () => {
  const layout = litRoom()
  placeFurniture(layout, 'chair', { x: 0, z: 2 })
  placeFurniture(layout, 'floorlamp', { x: 1, z: 2 })
  const dim = { brightness: 0.5 }
  expect(setPartLight(layout, 'c1', 'p3', dim)).toMatchObject({ reason: '這個零件不是燈' })
  expect(setPartLight(layout, 'c1', 'p1', dim)).toMatchObject({ part: dim })
  expect(setCabinetLight(layout, 'c1', dim)).toMatchObject({ cabinet: dim })
  expect(setFurnitureLight(layout, 'f1', dim)).toMatchObject({ reason: '這件家具不是燈' })
  expect(setFurnitureLight(layout, 'f2', dim)).toMatchObject({ furniture: dim })
})

test('a few light sources serve as many parts as they can', () => {
  const layout = litRoom()
  const sources = (point: number, spot: number) =>
    allocatePartLights(layout, { point, spot }).map(({ partId, heads, share }) => [
      partId,
      heads,
      share,
    ])
  expect(sources(1, 0)).toEqual([['p1', [0], 1]])
  // The heads point alike, so a single source stands for all three with the whole share. With two
  // sources there is no merging: two heads get a third each, and the last one has no source.
  expect(sources(9, 1)).toEqual([
    ['p1', [0], 1],
    ['p2', [0, 1, 2], 1],
    ['p4', [0], 1],
  ])
  expect(sources(0, 2)).toEqual([
    ['p2', [0], 1 / 3],
    ['p2', [1], 1 / 3],
  ])
  expect(sources(0, 9)).toHaveLength(3)
  setPartAim(layout, 'c1', 'p2', { tilt: 15, azim: 0 }, 0)
  // Head 0 is tilted by 15 degrees and the others point straight down. Their mean direction is
  // tilted by about 5, which leaves about 10 to head 0.
  expect(allocatePartLights(layout, { spot: 1 })[0]?.spread).toBeCloseTo((10 * Math.PI) / 180, 2)
  // 21 degrees is more than SPOT_MERGE_DEG, so the single source shows just head 0.
  setPartAim(layout, 'c1', 'p2', { tilt: 21, azim: 0 }, 0)
  expect(sources(0, 1)).toEqual([['p2', [0], 1]])
})

// 500 and 50000 are read as the limits 1000 and 40000. 6600 is where the formulas change over;
// green comes to about 255.6 there and is cut to 255.
test.each([
  [2700, 255, 167, 87],
  [6500, 255, 254, 250],
  [6600, 255, 255, 255],
  [500, 255, 68, 0],
  [50000, 152, 186, 255],
])('%d kelvin as an RGB colour', (kelvin, red, green, blue) => {
  expect(kelvinToHex(kelvin)).toBe(red * 65536 + green * 256 + blue)
})
