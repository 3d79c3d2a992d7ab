/*
 * Pins down the part catalogue as the geometry and light helpers see it: how many parts there are,
 * which carry others, which have heads to aim, and how footprints behave when turned. Lengths are
 * in metres, and tops are given in the part's own frame. A row added to the catalogue or a resized
 * host needs matching numbers here.
 */
import { headCount, spotMaxTilt } from '@/lib/cabinet/model/lights'
import { canHost, isTopMount, partFootprint, partTops } from '@/lib/cabinet/model/partGeometry'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'

/**
 * Keys come out in the order of the catalogue's rows, which the index checks below rely on.
 */
const ids = Object.keys(PART_TYPES)

test('the catalogue holds 82 parts and the standee', () => {
  expect(ids).toHaveLength(83)
  // Index 26 is the first row with a light; the 26 rows before it have none.
  expect(ids[26]).toBe('spotlamp')
  expect(ids.at(-1)).toBe('standee')
  expect(ids.filter(canHost)).toHaveLength(38)
  expect(ids.filter(isTopMount)).toHaveLength(7)
  // No hung part may have a top, or it would count as a place to put things.
  expect(ids.filter((id) => isTopMount(id) && partTops(id).length > 0)).toEqual([])
})

test('only spots have heads to aim', () => {
  const spots = ids.filter((id) => headCount(id) > 0)
  // tracklight states its three heads in its row; the other spots state none and count as one.
  expect(spots.map((id) => [id, headCount(id), spotMaxTilt(id)])).toEqual([
    ['spotlamp', 1, 75],
    ['minidown', 1, 35],
    ['tracklight', 3, 75],
    ['magspot', 1, 75],
    ['gooseneck', 1, 75],
  ])
})

/** Some hosts: x0, x1, z0, z1 and height of each top. */
test.each([
  ['step2', [-0.15, 0.15, 0, 0.07, 0.05], [-0.15, 0.15, -0.07, 0, 0.1]],
  ['ubridge_s', [-0.06, 0.06, -0.05, 0.05, 0.076]],
  ['turntable', [-0.09, 0.09, -0.09, 0.09, 0.03]],
  ['spinlight', [-0.046, 0.046, -0.046, 0.046, 0.04]],
  [
    'roundtier',
    [-0.08, 0.08, -0.08, 0.08, 0.03],
    [-0.06, 0.06, -0.06, 0.06, 0.06],
    [-0.04, 0.04, -0.04, 0.04, 0.09],
  ],
  ['hexbase', [-0.0605, 0.0605, -0.035, 0.035, 0.025]],
  [
    'arcstep',
    [-0.15, 0.15, -0.075, 0.075, 0.03],
    [-0.1, 0.1, -0.075, 0.025, 0.06],
    [-0.05, 0.05, -0.075, -0.025, 0.09],
  ],
  [
    'cornerstep',
    [-0.12, 0.12, -0.12, 0.12, 0.1 / 3],
    [-0.12, 0.04, -0.12, 0.04, 0.2 / 3],
    [-0.12, -0.04, -0.12, -0.04, 0.1],
  ],
  ['floatacrylic', [-0.11, 0.11, -0.06, 0.06, 0.14], [-0.106, 0.106, -0.06, 0.06, 0.072]],
  ['thickriser', [-0.07, 0.07, -0.045, 0.045, 0.0127]],
  ['hangarrack', [-0.14, 0.14, -0.065, 0.065, 0.01]],
  [
    'riserset',
    [-0.135, -0.075, -0.03, 0.03, 0.02],
    [-0.065, -0.005, -0.03, 0.03, 0.04],
    [0.005, 0.065, -0.03, 0.03, 0.06],
    [0.075, 0.135, -0.03, 0.03, 0.08],
  ],
  [
    'woodsteps',
    [-0.1525, 0.1525, 0.05, 0.1, 0.02],
    [-0.142, 0.142, 0, 0.05, 0.04],
    [-0.132, 0.132, -0.05, 0, 0.06],
    [-0.122, 0.122, -0.1, -0.05, 0.08],
  ],
  [
    'cylset',
    [-0.094, -0.046, -0.024, 0.024, 0.04],
    [-0.024, 0.024, -0.024, 0.024, 0.07],
    [0.046, 0.094, -0.024, 0.024, 0.1],
  ],
  ['levitate', [-0.015, 0.015, -0.015, 0.015, 0.052]],
])('%s carries parts on its tops', (type, ...expected) => {
  const tops = partTops(type).map(({ x0, x1, z0, z1, y }) => [x0, x1, z0, z1, y])
  // The length is compared first because the loop below runs over the actual values only and would
  // not notice a missing top.
  expect(tops).toHaveLength(expected.length)
  tops.flat().forEach((value, i) => expect(value).toBeCloseTo(Number(expected.flat()[i]), 9))
})

test('a footprint rotates with its part, except for round parts and standees', () => {
  // A quarter turn swaps the half sizes 0.15 and 0.07.
  const quarter = partFootprint('step2', 90)
  expect(quarter.hw).toBeCloseTo(0.07)
  expect(quarter.hd).toBeCloseTo(0.15)
  // At 45 degrees the half width is (0.15 + 0.07) × 0.70711, about 0.15556.
  expect(partFootprint('step2', 45).hw).toBeCloseTo(0.15556, 5)
  expect(partFootprint('lightpost', 45)).toEqual({ hw: 0.025, hd: 0.025 })
  // The width comes from `pw`, so 0.5 gives 0.25; `ph` plays no part, and the depth stays that of
  // the row even after a quarter turn.
  expect(partFootprint({ type: 'standee', pw: 0.5, ph: 0.2 }, 90)).toEqual({ hw: 0.25, hd: 0.02 })
})
