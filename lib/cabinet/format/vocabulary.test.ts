/*
 * Compares SYNC_V1, the vocabulary of allowed payload values, with the type tables of the layout
 * model. For each kind of item the test derives the expected row from the model's own entry and
 * helpers, so a type that is added, dropped or changed on one side only makes it fail. Plain lists
 * of ids are compared with the keys of the model's tables.
 */
import { SYNC_V1 } from '@/lib/cabinet/format/vocabulary'
import { CABINET_TYPES } from '@/lib/cabinet/model/cabinetTypes'
import { FURNITURE_TYPES } from '@/lib/cabinet/model/furnitureTypes'
import { headCount, isLightPart, spotMaxTilt } from '@/lib/cabinet/model/lights'
import { canHost, isTopMount } from '@/lib/cabinet/model/partGeometry'
import { PART_TYPES } from '@/lib/cabinet/model/partTypes'
import { buildRoom } from '@/lib/cabinet/model/roomGeometry'
import { RECT_LIMITS, ROOM_STEP, ROOM_TYPES } from '@/lib/cabinet/model/roomPresets'
import { levelRange } from '@/lib/cabinet/model/shelves'
import {
  CURTAIN_COLORS,
  FINISHES,
  FLOOR_TYPES,
  LAMP_TYPES,
  WALL_COLORS,
  WALL_MATERIALS,
} from '@/lib/cabinet/model/surfaces'

/**
 * Yields [id, row] pairs in key order, the same shape as Object.entries(). Comparing pairs instead
 * of objects makes the order of the types count too, which toEqual() ignores for object keys.
 */
const table = <T extends object, R>(types: T, row: (entry: T[keyof T], id: string) => R) =>
  Object.entries(types).map(([id, entry]: [string, T[keyof T]]) => [id, row(entry, id)])

test('payloads allow every type that the layout model knows, except pictures', () => {
  expect(Object.entries(SYNC_V1.cabinets)).toEqual(
    table(CABINET_TYPES, ({ w, h }, type) => {
      const { min, max } = levelRange({ type: type as keyof typeof CABINET_TYPES })
      return { grid: [w, h], shelves: [min, max] }
    }),
  )
  // The picture part is taken out first, so SYNC_V1.parts must not contain it; an extra entry
  // there would fail as well.
  const { standee: _photo, ...parts } = PART_TYPES
  expect(Object.entries(SYNC_V1.parts)).toEqual(
    table(parts, ({ rot }, type) => ({
      rotates: rot,
      topMount: isTopMount(type),
      host: canHost(type),
      light: isLightPart(type),
      heads: headCount(type),
      maxTilt: spotMaxTilt(type),
    })),
  )
  const { custom_rug: _r, custom_art: _a, custom_poster: _p, ...furniture } = FURNITURE_TYPES
  // Wall-mounted and round furniture is expected not to rotate.
  expect(Object.entries(SYNC_V1.furniture)).toEqual(
    table(furniture, ({ kind, round, light }) => ({
      kind,
      rotates: kind !== 'wall' && !round,
      light: light !== undefined,
    })),
  )
  // `rect` may be absent, and the comparison with true turns that into false. Each wall becomes
  // its id with [columns, rows].
  expect(Object.entries(SYNC_V1.rooms)).toEqual(
    table(ROOM_TYPES, ({ w, d, h, rect }, type) => ({
      dimensions: [w, d, h],
      adjustable: rect === true,
      walls: Object.fromEntries(buildRoom({ type }).walls.map((v) => [v.id, [v.cols, v.rows]])),
    })),
  )
  // toMatchObject() tolerates further keys in SYNC_V1, but each list must match in full, order
  // included.
  expect(SYNC_V1).toMatchObject({
    roomStep: ROOM_STEP,
    adjustableRoomRanges: RECT_LIMITS,
    finishes: Object.keys(FINISHES),
    wallColors: Object.keys(WALL_COLORS),
    wallMaterials: Object.keys(WALL_MATERIALS),
    floorIds: Object.keys(FLOOR_TYPES),
    curtainColors: Object.keys(CURTAIN_COLORS),
    lampIds: Object.keys(LAMP_TYPES),
  })
})
